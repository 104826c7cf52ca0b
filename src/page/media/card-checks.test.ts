import { expect, test } from 'vitest'
import type { AudioTrack } from '#shared/show/records'
import { song } from '#shared/testing/cards'
import { trackGain } from '../audio/decks/gain'
import { applyChecked } from './card-checks'

test.each(['its file', 'a copy'])('a song that was levelled on %s keeps its level on the next copy', (on) => {
  const [file, copy, next] = ['a', 'b', 'c'].map((letter) => letter.repeat(64)) as [string, string, string]
  const card = song('a', {
    mediaId: file,
    loudnessMeasurementMediaId: on === 'a copy' ? copy : file,
    loudnessAnalysisStatus: 'measured',
    loudnessGainDb: -9,
    loudnessTruePeakDb: -1,
  })
  const play = (track: AudioTrack, mediaId: string): AudioTrack => ({
    ...track,
    ...applyChecked(track, { src: `/media/${mediaId}`, mediaId, duration: 180 }),
  })
  const played = play(play(card, copy), next)
  expect([played.mediaId, trackGain(played)]).toEqual([next, 10 ** (-9 / 20)])
})
