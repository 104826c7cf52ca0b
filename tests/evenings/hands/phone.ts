import { type Hands, someCard } from './hand'

/** A phone that steers the show. */
export const PHONE: Hands = {
  'phone plays': (seat, chance) => {
    seat.mayStart()
    seat.tap({ type: 'play', trackId: someCard(seat, chance).id })
  },
  'phone goes on': (seat, { pick }) => {
    seat.mayStart()
    seat.tap({ type: 'next' }, pick([0, 300, 900]))
  },
  'phone selects': (seat, chance) => seat.tap({ type: 'select', trackId: someCard(seat, chance).id }),
  'phone pauses': (seat) => seat.tap({ type: 'pause' }),
  'phone stops': (seat) => {
    const { stopButtonFadeOut, stopButtonFadeOutSeconds } = seat.player.env.preferences.get()
    return seat.stops(stopButtonFadeOut ? stopButtonFadeOutSeconds : 0, () => seat.tap({ type: 'stop' }))
  },
}
