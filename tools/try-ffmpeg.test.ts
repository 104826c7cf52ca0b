/*
 * Runs tryFfmpeg on small shell scripts standing in for FFmpeg and checks the warnings it passes
 * to a callback, in order.
 */
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tryFfmpeg } from './try-ffmpeg.mjs'

test('an FFmpeg that can’t work is named at each start, one that lets damage pass at its first', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'ffmpeg-'))
  const tool = async (name: string, script: string) => {
    const path = join(folder, name)
    await writeFile(path, `#!/bin/sh\n${script}\n`)
    await chmod(path, 0o755)
    return path
  }
  const broken = await tool('broken', 'exit 1')
  // The empty loop leaves the final argument in `last`; unless that is `-`, 9000 zero bytes are
  // written there.
  const deaf = await tool('deaf', 'for last; do :; done; [ "$last" = - ] || head -c 9000 /dev/zero > "$last"')
  const warn = vi.fn()
  // Four calls give three warnings: the second `deaf` stays silent, the second `broken` doesn't.
  for (const ffmpeg of [broken, deaf, deaf, broken]) tryFfmpeg(ffmpeg, join(folder, 'not yet', 'build'), warn)
  expect(warn.mock.calls.map(([words]) => words)).toEqual([
    expect.stringMatching(/does not work.*broken$/),
    expect.stringMatching(/does not notice.*deaf$/),
    expect.stringMatching(/does not work.*broken$/),
  ])
  await rm(folder, { recursive: true })
})
