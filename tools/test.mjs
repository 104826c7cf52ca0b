// Proves that the player works: `npm test` does everything, `npm run check`, `unit` and `app-tests` one part each.
// Further words choose test files, as in `npm run unit -- src/shared/show`.
import { spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { root } from './places.mjs'
import { runTool } from './set-up.mjs'

const ROOMS = ['src/shared', 'src/desktop', 'src/page', 'src/phone', 'src/worklets', '.']
const bin = (name) => join(root, 'node_modules', name)

const PARTS = {
  check: async () => {
    const checks = [
      ...ROOMS.map((room) => ({
        name: `types of ${room === '.' ? 'tests and tools' : room}`,
        run: () => run([bin('typescript/bin/tsc'), '-p', room]),
      })),
      { name: 'lint and format', run: () => run([bin('@biomejs/biome/bin/biome'), 'check', '.']) },
    ]
    const outcomes = await Promise.all(
      checks.map(async ({ name, run }) => {
        const { ok, output } = await run()
        console.log(ok ? `✓ ${name}` : `✗ ${name}\n${output}`)
        return ok
      }),
    )
    const passed = outcomes.filter(Boolean).length
    return { passed, failed: outcomes.length - passed, unsteady: [] }
  },
  unit: (files) => vitest('vitest.config.ts', files),
  'app-tests': async (files) => {
    const { build } = await import('./build.mjs')
    await build()
    return vitest('tests/vitest.config.ts', files)
  },
}

let tidy = () => {}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.once(signal, () => {
    tidy()
    process.exit(1)
  })
}

const [wanted, ...files] = process.argv.slice(2)
const parts = wanted ? [wanted] : Object.keys(PARTS)

const counted = await runTool(
  async () => {
    const total = { passed: 0, failed: 0, unsteady: [] }
    for (const part of parts) {
      if (!PARTS[part]) throw new Error(`Unknown part "${part}"; there are ${Object.keys(PARTS).join(', ')}`)
      console.log(`\n— ${part} —`)
      const { passed, failed, unsteady } = await PARTS[part](files).catch((error) => {
        console.error(error.message)
        return { passed: 0, failed: 1, unsteady: [] }
      })
      total.passed += passed
      total.failed += failed
      total.unsteady.push(...unsteady)
    }
    if (total.unsteady.length > 0) tellUnsteady(total.unsteady)
    if (total.failed > 0 || total.passed === 0) process.exitCode = 1
    console.log(`\n${total.passed} passed, ${total.failed} failed`)
  },
  { tests: parts.includes('app-tests') },
)
if (!counted) console.log('\n0 passed, 1 failed')

/** Runs the tests with their progress on screen, and counts them from the runner's own report. */
async function vitest(config, files) {
  // All temporary files lie in it: browsers that a test has killed leave theirs behind.
  const folder = mkdtempSync(join(tmpdir(), 'tests-'))
  tidy = () => endRun(folder)
  const report = join(folder, 'report.json')
  try {
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
    const { ok } = await run([bin('vitest/vitest.mjs'), 'run', '--config', config, ...reporters, ...files], {
      output: 'inherit',
      env: { ...process.env, TMPDIR: folder },
    })
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
    return {
      passed: numPassedTests,
      // A file that can't be loaded, or an error between the tests, fails without a failed test.
      failed: numFailedTests || (ok ? 0 : 1),
      unsteady: testResults.flatMap(unsteadyOf),
    }
  } finally {
    tidy()
  }
}

/** The tests of a file that passed only when they were tried again, each with its first fault. */
function unsteadyOf({ name: file, assertionResults }) {
  return assertionResults
    .filter(({ status, failureMessages }) => status === 'passed' && failureMessages.length > 0)
    .map(({ fullName, failureMessages: [fault] }) => ({ file: relative(root, file), name: fullName, fault }))
}

/** A fault that comes now and then would be lost otherwise. */
function tellUnsteady(tests) {
  console.log(`\n${tests.length} unsteady: ${tests.map(({ name }) => `"${name}"`).join(', ')}`)
  for (const { file, fault } of tests) console.log(`  ${file}: ${fault.split('\n')[0]}`)
}

/** Ends what an interrupted run has left, screens and players included: all of it knows the run's folder. */
function endRun(folder) {
  // A browser without its main process goes on for a moment, and writes.
  while (process.platform === 'linux' && readdirSync('/proc').filter((id) => endIfOf(folder, id)).length > 0);
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
}

function endIfOf(folder, id) {
  try {
    const facts = ['environ', 'cmdline'].map((name) => readFileSync(`/proc/${id}/${name}`, 'utf8'))
    return facts.join().includes(folder) && process.kill(Number(id), 'SIGKILL')
  } catch {
    // No process, another user's, or one that has just ended.
    return false
  }
}

function run(args, { output = 'pipe', env = process.env } = {}) {
  const child = spawn(process.execPath, args, { cwd: root, env, stdio: ['ignore', output, output] })
  let text = ''
  for (const stream of [child.stdout, child.stderr])
    stream?.setEncoding('utf8').on('data', (part) => (text += part))
  return new Promise((resolve) => {
    child.once('close', (code) => resolve({ ok: code === 0, output: text.trim() }))
  })
}
