/*
 * Builds the manifest that a host would send and turns it into a local show, first afresh and then
 * over an earlier version. The tests follow what must stay the same between versions, which show
 * counts as the mirror, and which manifests are refused. All of them draw on `manifestOf` and on
 * one map of addresses that knows only the files `a` and `b`.
 */
import { expect, test } from 'vitest'
import { category, note, show, song } from '../testing/cards'
import { SettingsReader } from './config/capture'
import type { SyncContentManifest } from './content'
import { findSyncMirror, materializeSyncMirror } from './mirror'
import { syncScope } from './scope'

const id = (letter: string) => letter.repeat(64)
const originId = 'c'.repeat(32)
const EXTENSIONS = { requiresChannelMode: true, requiresStandbyTargets: true, requiresCueData: true } as const

/** What a host would send of these cards. */
function manifestOf(...names: string[]): SyncContentManifest {
  const cards = names.map((name) =>
    song(name, {
      mediaId: id(name),
      title: name.toUpperCase(),
      categoryId: 'x',
      fadeIn: 2,
      waveformMarkers: [3],
    }),
  )
  const text = note('text', { noteText: 'Light', noteRuns: [{ text: 'Light' }], categoryId: 'x' })
  const scope = syncScope(show([...cards, text], { categories: [category('x')] }))!
  // Cue data is taken out of the settings and travels with the content cards instead, so
  // materializing has to join the two again by place. The trip through JSON drops the undefined
  // keys, as sending would.
  const { showData, tracks, ...config } = new SettingsReader().captureSyncConfig(scope, EXTENSIONS)
  return JSON.parse(
    JSON.stringify({
      version: 1,
      originId,
      sourceId: 'show',
      revision: 1,
      fingerprint: id('f'),
      config: { ...config, tracks: tracks.map((card) => ({ ...card, cueData: undefined })) },
      showData,
      tracks: scope.tracks.map((card, at) =>
        card.kind === 'note'
          ? { key: card.id }
          : {
              key: card.id,
              mediaId: card.mediaId,
              originalMediaId: card.mediaId,
              duration: card.duration,
              fileName: card.fileName,
              format: card.format,
              cueData: (tracks[at] as { cueData?: unknown }).cueData,
            },
      ),
      media: names.map((name) => ({ id: id(name) })),
    }),
  )
}
const urls = new Map(['a', 'b'].map((name) => [id(name), `/media/${id(name)}`]))

test('a mirror is a show of its own, and later versions take the place of earlier ones', () => {
  const first = materializeSyncMirror(manifestOf('a', 'b'), urls, undefined, '1')
  expect(first).toMatchObject({ id: 'sync-mirror-1', syncMirror: { version: 1, originId, sourceId: 'show' } })
  expect(first.tracks.map(({ id }) => id.split(':').at(-1))).toEqual(['a', 'b', 'text'])
  expect(first.tracks[0]).toMatchObject({
    title: 'A',
    fadeIn: 2,
    waveformMarkers: [3],
    src: urls.get(id('a')),
  })

  const played = {
    ...first,
    tracks: first.tracks.map((card) => ({ ...card, hasPlayed: true })),
  } as typeof first
  // The new random name `2` goes unused because the earlier mirror lends its identifier. Card b
  // moves from place 1 to 0 but keeps its identifier, which comes from its key, and with it
  // `hasPlayed`.
  const next = materializeSyncMirror(manifestOf('b'), urls, played, '2')
  expect([next.id, next.tracks.length]).toEqual([first.id, 2])
  expect(next.tracks[0]).toMatchObject({ id: first.tracks[1]!.id, hasPlayed: true })
})

test('only the mirror of this very show is found, and nothing else is overwritten', () => {
  const mirror = materializeSyncMirror(manifestOf('a'), urls, undefined, '1')
  // The first show has the binding without the prefix, the second the prefix without the binding.
  // Either one alone is not enough.
  const shows = [{ ...mirror, id: 'own' }, { ...mirror, id: 'sync-mirror-2', syncMirror: undefined }, mirror]
  expect(findSyncMirror(shows, originId, 'show')).toBe(mirror)
  expect(findSyncMirror(shows, 'd'.repeat(32), 'show')).toBeUndefined()
  expect(() => materializeSyncMirror(manifestOf('a'), urls, shows[0], '1')).toThrow('不能覆盖')
})

test('a show that lacks music, or names a card twice, is refused', () => {
  // File `c` is listed in the manifest but has no address here, so the whole show is refused
  // rather than built with a silent card.
  expect(() => materializeSyncMirror(manifestOf('a', 'c'), urls, undefined, '1')).toThrow('尚未准备完成')
  const twice = manifestOf('a', 'b')
  // Three cards share one key, so the set of keys holds 1 against 3 tracks.
  const tracks = twice.tracks.map((card) => ({ ...card, key: 'same' }))
  expect(() => materializeSyncMirror({ ...twice, tracks }, urls, undefined, '1')).toThrow('身份无效')
})
