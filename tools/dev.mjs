// Starts the player and follows each change of a source: a new page is loaded, a new desktop half started.
// With the word "service" it finds the maker's service in small beside it: `npm run dev -- service`.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readFileSync, watch } from 'node:fs'
import { join } from 'node:path'
import { buildFolder, root } from './places.mjs'
import { runTool } from './set-up.mjs'

const SETTLE_MS = 150

const digest = (file) =>
  createHash('sha256')
    .update(readFileSync(join(buildFolder, file)))
    .digest('hex')
const desktopHalf = () => digest('desktop/main.js') + digest('server/index.js') + digest('bridge/bridge.js')

async function openService() {
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(join(root, 'tests/harness/demo-service.ts'), {
    root,
    logLevel: 'error',
  })
  return module.openDemoService()
}

await runTool(async () => {
  const { build } = await import('./build.mjs')
  const service = process.argv.includes('service') ? await openService() : {}
  let player = null
  let running = ''

  const follow = async () => {
    try {
      if (!(await build()) && player) return
    } catch (error) {
      console.error(error.message)
      return
    }
    if (running === desktopHalf() && player?.connected) player.send('reload')
    else start()
  }

  const start = () => {
    const previous = player
    running = desktopHalf()
    const next = () => {
      player = spawn(process.execPath, [join(buildFolder, 'desktop/main.js')], {
        stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
        env: { ...process.env, ...service, OMBRIX_DEVELOPING: '1' },
      })
      const started = player
      // The window was closed: there is nothing left to follow.
      started.once('exit', () => started === player && process.exit())
    }
    if (!previous) return next()
    player = null
    previous.once('exit', next)
    previous.kill('SIGKILL')
  }

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => {
      player?.kill('SIGKILL')
      process.exit()
    })
  }

  let timer
  let work = follow()
  watch(join(root, 'src'), { recursive: true }, () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      work = work.then(follow)
    }, SETTLE_MS)
  })
  await work
})
