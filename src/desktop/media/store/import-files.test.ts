import { open, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { copyHashed } from './import-files'

test('a disk that is pulled out fails the copy from it, and leaves no failure that nobody hears', async () => {
  const folder = await temporaryFolder()
  const source = join(folder, 'song')
  await writeFile(source, Buffer.alloc(3 * 1024 * 1024, 1))
  const seen = await stat(source)
  const handle = await open(source)
  await handle.close()
  // Not by spies, which listen to every promise.
  const files = Object.getPrototypeOf(handle)
  const { read, write } = files
  let reads = 0
  files.read = function (...place: unknown[]) {
    reads += 1
    return reads === 1 ? read.apply(this, place) : Promise.reject(new Error('i/o error'))
  }
  files.write = async function (...place: unknown[]) {
    await sleep(20)
    return write.apply(this, place)
  }
  try {
    await expect(copyHashed({ source, target: join(folder, 'copy'), seen })).rejects.toThrow('i/o error')
  } finally {
    Object.assign(files, { read, write })
  }
})
