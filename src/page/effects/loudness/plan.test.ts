import { expect, test } from 'vitest'
import type { AudioTrack } from '#shared/show/records'
import { note, song } from '#shared/testing/cards'
import {
  existingLoudnessTargets,
  libraryLoudnessRows,
  libraryLoudnessSummary,
  planAdditionalLoudness,
  planLibraryLoudness,
} from './plan'

/** A card whose present file was measured. */
const measured = (id: string, lufs: number, peak: number, patch: Partial<AudioTrack> = {}) =>
  song(id, {
    mediaId: id,
    loudnessMeasurementMediaId: id,
    loudnessAnalysisStatus: 'measured',
    loudnessLufs: lufs,
    loudnessTruePeakDb: peak,
    ...patch,
  })
const levelled = (id: string, target: number, short = 0) =>
  measured(id, -20, -10, { loudnessGainDb: target + 20 - short, loudnessTargetLufs: target })

const silent = measured('silent', Number.NaN, Number.NaN, { loudnessAnalysisStatus: 'silent' })
const failed = measured('failed', -20, -3, {
  loudnessAnalysisStatus: 'error',
  loudnessAnalysisError: 'broken',
})
const pitched = measured('pitched', -20, -3, { mediaId: 'copy' })

test('the highest peak lowers the common target, and a whole tenth is kept as it is', () => {
  const cards = [measured('a', -23.4, -6.2), measured('b', -12.1, -0.3), measured('c', -16, -2), silent]
  const plan = planLibraryLoudness([...cards, note('n')])
  expect(plan).toMatchObject({ targetLufs: -18.8, lowered: true, excluded: [{ id: 'silent' }] })
  expect(plan.included.map(({ gainDb }) => gainDb)).toEqual([4.6, -6.7, -2.8])
  for (const target of [-18, -23, -18.8]) {
    expect(planLibraryLoudness(cards, target)).toMatchObject({ targetLufs: target < -18 ? target : -18.8 })
  }
})

test('songs of a show that was not opened since the start keep their part in the common loudness', () => {
  const cards = [measured('a', -20, -10), measured('b', -24, -10, { status: 'checking' })]
  expect(planLibraryLoudness(cards)).toMatchObject({ included: [{ gainDb: 2 }, { gainDb: 6 }], excluded: [] })
})

test('new cards reach a target as far as their own peak allows, and levelled ones are left alone', () => {
  const cards = [
    measured('d', -20, -2),
    measured('e', -25, -9.7),
    measured('f', -12.3, -0.4),
    levelled('g', -14),
  ]
  const { included, limited } = planAdditionalLoudness(cards, -14)
  expect(included.map(({ gainDb }) => gainDb)).toEqual([0.4, 8.1, -1.7])
  expect(included.map(({ actualLufs }) => Math.round(actualLufs * 10) / 10)).toEqual([-19.6, -16.9, -14])
  expect(limited.map(({ id }) => id)).toEqual(['d', 'e'])
})

test('a target counts the cards that stand at it', () => {
  const cards = [
    levelled('a', -18),
    levelled('b', -18),
    levelled('c', -18, 2),
    levelled('d', -16),
    levelled('e', -16),
  ]
  expect(existingLoudnessTargets(cards)).toEqual([
    { targetLufs: -18, count: 2 },
    { targetLufs: -16, count: 2 },
  ])
})

test('each card says where it stands, and its row stays the same while the card does', () => {
  const cards = [
    measured('a', -20, -3),
    silent,
    failed,
    pitched,
    song('unstored'),
    note('n'),
    levelled('b', -18),
  ]
  const rows = libraryLoudnessRows(cards)
  expect(rows.map(({ status }) => status)).toEqual([
    'measured',
    'silent',
    'error',
    'pending',
    'unavailable',
    'measured',
  ])
  expect(rows[2]!.reason).toBe('broken')
  expect(libraryLoudnessSummary(rows)).toMatchObject({ total: 6, measured: 2, applied: 1, error: 1 })
  const again = libraryLoudnessRows(cards.with(0, measured('a', -21, -3)))
  expect(again.map((row, at) => row === rows[at])).toEqual([false, true, true, true, true, true])
})

test.each([
  [() => planLibraryLoudness([measured('a', -20, -3)], -9), '期望响度应在 −36 到 −10 LUFS 之间'],
  [() => planLibraryLoudness([measured('a', -20, -3), pitched]), '还有未检测或素材已变更的歌曲'],
  [() => planLibraryLoudness([silent, failed]), '没有可以统一响度的有效测量结果'],
  [() => planAdditionalLoudness([measured('a', -20, -3)], Number.NaN), '请选择已有歌曲的统一响度目标'],
  [() => planAdditionalLoudness([levelled('a', -18), silent], -18), '没有可以单独统一响度的新增曲目'],
])('what can’t be planned is refused in words: %#', (plan, message) => {
  expect(plan).toThrow(message)
})
