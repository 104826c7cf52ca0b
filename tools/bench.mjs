// Measures the player against tools and limits in the same run, and prints the ratios. Further words choose
// files, as in `npm run bench -- frame`.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { root } from './places.mjs'
import { runTool } from './set-up.mjs'

await runTool(
  async () => {
    const { build } = await import('./build.mjs')
    await build()
    const vitest = join(root, 'node_modules/vitest/vitest.mjs')
    const args = ['run', '--config', 'tests/bench.config.ts', ...process.argv.slice(2)]
    const child = spawn(process.execPath, [vitest, ...args], { cwd: root, stdio: 'inherit' })
    process.exitCode = await new Promise((resolve) => child.once('close', (code) => resolve(code ?? 1)))
  },
  { tests: true },
)
