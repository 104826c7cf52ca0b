import type { Project } from '#shared/show/records'
import { note } from '#shared/testing/cards'
import { type TestCard, testShow } from '../../src/page/testing/player'
import type { Chance } from './chance'
import { SONGS } from './computer'
import { idOf, secondsOf } from './songs'

/** Cards that have keys of their own. */
const KEYS: Readonly<Record<string, string>> = { c: 'Digit1', d: 'Digit2', f: 'Digit3' }

function cardsOf(songs: readonly string[], { is, pick, from }: Chance): TestCard[] {
  return songs.map((name) => {
    const duration = secondsOf(name)
    const marker = { waveformMarkers: [3], waveformMarkerLinks: [{ time: 3, targetId: pick(songs) }] }
    return {
      ...{ name, mediaId: idOf(name), src: `/media/${idOf(name)}`, duration, categoryId: 'songs' },
      solo: is(0.5),
      loop: is(0.25),
      fadeIn: pick([0, 0, from(0, 3)]),
      fadeOut: pick([0, 0, from(0, 3)]),
      cueIn: pick([0, 0, from(0, duration / 3)]),
      cueOut: pick([0, 0, from(duration / 2, duration)]),
      ...(is(0.2) && { playbackRate: pick([0.5, 2]), preservePitch: is(0.5) }),
      ...(is(0.3) && marker),
      ...(KEYS[name] && { quickPlayKey: KEYS[name] }),
      ...(is(0.2) && { jumpToStandby: true, standbyCategoryId: 'room' }),
    }
  })
}

/** A show with a standby room and a text card, and another one. */
export function showsOf(chance: Chance): Project[] {
  const category = (id: string, more = {}) => ({ id, name: id, color: '#11a99a', ...more })
  const categories = [category('songs'), category('room', { isStandby: true })]
  const cards = cardsOf(SONGS, chance)
  const inRoom = cards.map((card, at) => (at > 3 ? { ...card, categoryId: 'room' } : card))
  const sequence = chance.is(0.4) ? { sequential: true, sequentialCategoryId: null } : {}
  const words = note('words', { categoryId: 'songs', slot: 9, noteText: 'Hello' })
  const show = testShow(inRoom, { categories, ...sequence })
  const other = testShow([{ ...cards[0]!, name: 'other' }], { id: 'other', name: 'Other', categories })
  return [{ ...show, tracks: [...show.tracks, words] }, other]
}
