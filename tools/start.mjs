// Builds the player when its sources have changed, and starts it.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { buildFolder } from './places.mjs'
import { runTool } from './set-up.mjs'
import { ToldError } from './told-error.mjs'

await runTool(async () => {
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    throw new ToldError('The player needs a screen: start it in a desktop session, or set DISPLAY.')
  }
  const { build } = await import('./build.mjs')
  await build()
  const player = spawn(process.execPath, [join(buildFolder, 'desktop/main.js'), ...process.argv.slice(2)], {
    stdio: 'inherit',
  })
  // The terminal sends Ctrl+C to both; the player decides when to end. On Windows a signal would end it at once.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => process.platform !== 'win32' && player.kill(signal))
  }
  process.exitCode = await new Promise((resolve) => player.once('close', (code) => resolve(code ?? 1)))
})
