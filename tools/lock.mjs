import { open, readFile, rm, stat } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { processFacts, stillRuns } from '../src/desktop/system/process-facts.mjs'

const TELL_AFTER_MS = 2_000
/** Between creating the file and writing into it lies a moment. */
const EMPTY_FOR_MS = 1_000
/** As exactly as the start of a process is known. */
const CLOCK_MS = 2_000
/** No build takes this long. */
const LEFT_BEHIND_MS = 600_000

/** Runs one job at a time among all processes that use the same lock file. */
export async function withLock(file, job, log = console.log) {
  const tellAt = Date.now() + TELL_AFTER_MS
  let told = false
  while (!(await take(file))) {
    const owner = await ownerOf(file)
    if (owner === null) await rm(file, { force: true })
    else if (!told && Date.now() > tellAt) {
      log(`Waiting for ${owner}`)
      told = true
    }
    await sleep(100)
  }
  try {
    return await job()
  } finally {
    await rm(file, { force: true })
  }
}

async function take(file) {
  try {
    const handle = await open(file, 'wx')
    await handle.writeFile(String(process.pid))
    await handle.close()
    return true
  } catch (error) {
    if (error.code !== 'EEXIST') throw error
    return false
  }
}

/**
 * Who holds the lock, in words; null when it was left behind. A number that is in use again belongs to another
 * program, or to one that began after the lock was written.
 */
async function ownerOf(file) {
  let id, writtenAt
  try {
    id = Number(await readFile(file, 'utf8'))
    writtenAt = (await stat(file)).mtimeMs
  } catch {
    return 'another build'
  }
  if (!id) return Date.now() - writtenAt > EMPTY_FOR_MS ? null : 'another build'
  const facts = await processFacts(id)
  if (!facts) {
    const isFresh = Date.now() - writtenAt < LEFT_BEHIND_MS
    return isFresh && (await stillRuns(id, writtenAt)) ? `process ${id}` : null
  }
  const isOwner = /\bnode\b/.test(facts.line) && facts.startedAt < writtenAt + CLOCK_MS
  return isOwner ? `process ${id}: ${facts.line}` : null
}
