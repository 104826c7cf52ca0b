import { expect, test } from 'vitest'
import { song } from '#shared/testing/cards'
import { trackGain } from '../audio/decks/gain'
import { applyChecked } from './card-checks'

test('a levelled song keeps its level when a copy of its file is played', () => {
  const [file, copy] = ['a'.repeat(64), 'b'.repeat(64)]
  const card = song('a', {
    mediaId: file,
    loudnessMeasurementMediaId: file,
    loudnessAnalysisStatus: 'measured',
    loudnessGainDb: -9,
    loudnessTruePeakDb: -1,
  })
  const checked = { ...card, ...applyChecked(card, { src: `/media/${copy}`, mediaId: copy, duration: 180 }) }
  expect([checked.mediaId, trackGain(checked)]).toEqual([copy, trackGain(card)])
})
