// Builds the program into "build". Run it by itself with `npm run build`; `npm start` and the tests
// call it too, and it does nothing when no source has changed since the last time.
import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { withLock } from './lock.mjs'
import { buildFolder, root } from './places.mjs'
import { ToldError } from './told-error.mjs'

const SOURCES = ['src', 'tools', 'package.json', 'package-lock.json']

/** Builds when needed; answers whether anything was built. */
export async function build({ log = console.log, target = buildFolder } = {}) {
  await mkdir(target, { recursive: true })
  const stamp = join(target, 'sources')
  return withLock(join(target, '.lock'), async () => {
    const sources = await fingerprint()
    if ((await readFile(stamp, 'utf8').catch(() => '')) === sources) return false
    const started = performance.now()
    const fresh = join(target, '.next')
    await rm(fresh, { recursive: true, force: true })
    await bundleInto(fresh)
    for (const name of await readdir(fresh)) await replaceFolder(join(target, name), join(fresh, name))
    await rm(fresh, { recursive: true, force: true })
    await writeFile(stamp, sources)
    log(`Built in ${((performance.now() - started) / 1000).toFixed(1)} s`)
    return true
  })
}

async function bundleInto(folder) {
  // Without it, reading the list of bundles leaves the bundler in development mode, and React with it.
  process.env.NODE_ENV = 'production'
  const vite = await import('vite')
  const { module } = await vite.runnerImport(join(root, 'tools/bundles.ts'), { root, logLevel: 'error' })
  const common = { configFile: false, logLevel: 'warn', envDir: false }
  for (const { name, config } of module.bundles(root)) {
    const options = { ...config.build, outDir: join(folder, config.build.outDir), emptyOutDir: false }
    try {
      await vite.build({ root, ...common, ...config, build: { reportCompressedSize: false, ...options } })
    } catch (error) {
      throw new ToldError(`The ${name} could not be built.\n${error.message}`)
    }
  }
}

/** The old folder is moved away first, so that a running program never sees half a build. */
async function replaceFolder(target, fresh) {
  const old = `${target}.old`
  const remove = () => rm(old, { recursive: true, force: true, maxRetries: 4 })
  await remove()
  await patiently(async () => {
    await rename(target, old).catch(() => {})
    await rename(fresh, target)
  })
  await remove()
}

/** On Windows a virus scanner opens fresh files for a moment. */
async function patiently(operation) {
  for (let tries = 1; tries < 10; tries += 1) {
    try {
      return await operation()
    } catch {
      await sleep(100)
    }
  }
  return operation()
}

async function fingerprint() {
  const hash = createHash('sha256').update(process.env.OMBRIX_SERVICE ?? '')
  for (const source of SOURCES) await addTo(hash, join(root, source))
  return hash.digest('hex')
}

async function addTo(hash, path) {
  const facts = await stat(path)
  if (facts.isDirectory()) {
    for (const name of (await readdir(path)).sort()) await addTo(hash, join(path, name))
  } else if (!/\.test\.tsx?$/.test(path)) {
    hash.update(`${relative(root, path)} ${facts.size} ${facts.mtimeMs}\n`)
  }
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const { runTool } = await import('./set-up.mjs')
  await runTool(async () => {
    if (!(await build())) console.log('Nothing has changed since the last build')
  })
}
