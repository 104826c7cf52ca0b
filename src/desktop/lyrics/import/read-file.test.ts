/*
 * Checks that a read is tied to the file that was looked at: each case takes a stat, lets
 * something happen to the path, and then reads with the old stat.
 */
import { execFileSync } from 'node:child_process'
import { appendFile, lstat, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { readSeenFile } from './read-file'

/** Reads a file that was looked at before something happened to it. */
async function readAfter(happens: (file: string, other: string) => unknown): Promise<string> {
  const folder = await temporaryFolder()
  const [file, other] = [join(folder, 'a.lrc'), join(folder, 'b.lrc')]
  await writeFile(file, 'words')
  await writeFile(other, 'other')
  // The stat must be a bigint one, since readSeenFile compares with === and a number never equals
  // a bigint.
  const seen = await lstat(file, { bigint: true })
  await happens(file, other)
  return String(await readSeenFile(file, seen))
}

test('a file is read as it was seen, to its last byte', async () => {
  expect(await readAfter(() => {})).toBe('words')
})

// Both files hold five bytes, so the replaced one differs in its identity, not its size. The pipe
// has no writer, and a blocking open would hang the test.
test.each<[string, (file: string, other: string) => unknown]>([
  ['grew', (file) => appendFile(file, '!')],
  ['was replaced by one of the same size', (file, other) => rename(other, file)],
  ['became a link', (file, other) => rm(file).then(() => symlink(other, file))],
  ['became a pipe', (file) => rm(file).then(() => execFileSync('mkfifo', [file]))],
])('a file that %s since is refused', async (_, happens) => {
  await expect(readAfter(happens)).rejects.toThrow()
})
