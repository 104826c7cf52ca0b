import { expect, test } from 'vitest'
import type { ImportedMedia } from '#shared/media/records'
import { show, song } from '#shared/testing/cards'
import { lyrics } from '#shared/testing/lyrics'
import { remapImportedProject } from './remap'

test('songs bring their lyrics along; unreadable ones stay behind and keep no show out', () => {
  const words = lyrics('words', { match: 'manual', offsetMs: 200 })
  const given = show([
    song('a', { mediaId: 'a', lyrics: words }),
    song('b', { mediaId: 'a', lyrics: { ...words, version: 2 } as never }),
  ])
  const media = new Map([['a', { id: 'a', duration: 60 } as unknown as ImportedMedia]])
  expect(remapImportedProject(given, media).tracks.map((card) => card.lyrics)).toEqual([words, undefined])
})
