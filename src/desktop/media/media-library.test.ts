import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../testing/folder'
import { openLibrary } from './testing/library'
import { makeTone } from './testing/tones'

test('a file is stored under the name of its content, checked to its end, and found again', async () => {
  const source = await makeTone(join(await temporaryFolder(), '歌.wav'))
  const { library, folder, bringIn } = await openLibrary()
  const { files, errors, id } = await bringIn(source)
  expect(errors).toEqual([])
  expect(files[0]).toMatchObject({ name: '歌', extension: '.wav', url: `/media/${id}` })
  const asset = await library.checks.inspectMediaAsset(id)
  expect(asset).toMatchObject({ duration: 1, formatLabel: 'WAV', cacheHit: false, needsPreparation: false })
  await library.checks.indexWriter.flush()

  const next = await openLibrary({ project: folder })
  expect(await next.library.checks.inspectMediaAsset(id)).toMatchObject({ duration: 1, cacheHit: true })
})
