import { cardsOf, type Hand, type Hands } from './hand'

/** What is learned on the MIDI controller. */
export const PADS = ['play', 'toggle', 'next', 'stop'] as const

const pad =
  (action: (typeof PADS)[number]): Hand =>
  ({ player }) => {
    for (const velocity of [100, 0]) player.midi.send('desk', 0x90, 60 + PADS.indexOf(action), velocity)
  }

/** What stands beside the stage, and what befalls the computer itself. */
export const MACHINES: Hands = {
  'pad: play': (seat, ...given) => seat.asks(() => pad('play')(seat, ...given)),
  'pad: next': (seat, ...given) => seat.asks(() => pad('next')(seat, ...given)),
  'pad: stop': (seat, ...given) => seat.stops(0, () => pad('stop')(seat, ...given)),
  'output gone for a moment': ({ player: { audio } }, { from }, { clock }) => {
    if (!audio.devices.some(({ deviceId }) => deviceId === 'hall')) return
    audio.unplug('hall')
    clock.timer(from(500, 6000), () => audio.plug({ deviceId: 'hall' }))
  },
  'a decoder runs dry': ({ player: { audio } }, { pick, from }, { clock }) => {
    const media = pick(audio.media.filter(({ sounds, src }) => sounds && src))
    media?.stall(true)
    clock.timer(from(50, 1500), () => media?.stall(false))
  },
  'a file fails': ({ player: { audio } }, { pick }) =>
    pick(audio.media.filter(({ sounds, src }) => sounds && src))?.fail(3),
  'the system interrupts the sound': ({ player: { audio } }, { pick, from }, { clock }) => {
    const context = pick(audio.contexts.filter(({ state }) => state === 'running'))
    context?.become('interrupted')
    clock.timer(from(50, 2000), () => context?.become('running'))
  },
  'hide the window': ({ player: { env } }, { from }, { clock }) => {
    env.show(false)
    clock.timer(from(500, 9000), () => env.show(true))
  },
  'follow timecode': (seat, { pick }) => {
    const fit = cardsOf(seat).filter(({ loop, playbackRate = 1 }) => !loop && playbackRate === 1)
    if (fit.length > 0) seat.player.ops.selectTrack(pick(fit))
    return seat.player.timecode.chase.arm()
  },
  'leave timecode': ({ player }) => player.timecode.chase.disarm(),
  'timecode runs': (seat, { from, is }, { tape }) => {
    if (seat.player.timecode.chase.state.get() !== 'off') seat.mayStart()
    const hole = is(0.4) ? { from: 2, until: 2 + from(0.2, 4) } : undefined
    tape.roll(from(-1, 6), from(1, 12), hole)
  },
}
