import { cardsOf, type Hand, type Hands, someCard } from './hand'

const asks =
  (key: string): Hand =>
  (seat) =>
    seat.asks(() => seat.player.press(key))

/** The operator in front of the window. */
export const OPERATOR: Hands = {
  Enter: asks('Enter'),
  Space: asks('Space'),
  'Page Down': asks('PageDown'),
  'Page Up': asks('PageUp'),
  Escape: (seat) => {
    const { escapeFadeOut, escapeFadeOutSeconds } = seat.player.env.preferences.get()
    return seat.stops(escapeFadeOut ? escapeFadeOutSeconds : 0, () => seat.player.press('Escape'))
  },
  'stop button': (seat) => {
    const { stopButtonFadeOut, stopButtonFadeOutSeconds } = seat.player.env.preferences.get()
    return seat.stops(stopButtonFadeOut ? stopButtonFadeOutSeconds : 0, seat.player.ops.requestStopAll)
  },
  'a card’s own key': (seat, { pick }) => {
    const keys = cardsOf(seat).flatMap(({ quickPlayKey }) => quickPlayKey ?? [])
    return keys.length > 0 && seat.asks(() => seat.player.press(pick(keys)))
  },
  'double click': (seat, chance) => seat.asks(() => seat.player.ops.handlePlayTrack(someCard(seat, chance))),
  select: ({ player }, { pick }) => player.ops.selectTrack(pick(player.library.activeProject()!.tracks)),
  'select several': (seat, chance) =>
    seat.player.ops.selectManyTracks(cardsOf(seat).flatMap(({ id }) => (chance.is(0.4) ? [id] : []))),
  seek: ({ player }, { pick, next }) => player.ops.seekTo(pick([0, next(), 0.97, 1])),
  'open a category': ({ player }, { pick }) => player.ops.chooseCategory(pick([null, 'songs', 'room'])),
}
