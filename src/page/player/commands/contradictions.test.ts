import { expect, it } from 'vitest'
import { go, testLibrary, testShow } from '../../testing/player'

it('any two commands, however close, are forgotten once a third one is given', async () => {
  const show = testShow([
    { name: 'a', fadeOut: 1, solo: false },
    { name: 'b', fadeIn: 0.5 },
    { name: 'c', fadeOut: 0.5 },
  ])
  const library = testLibrary([show, { ...testShow([{ name: 'elsewhere' }]), id: 'other' }])
  const player = await go({ library, devices: ['desk'], preferences: { postFadeOut: true } })
  const { ops, commands } = player
  const steps: Record<string, () => unknown> = {
    layer: () => ops.playCue(player.card('a')),
    solo: () => ops.playCue(player.card('b')),
    pause: commands.onSpace,
    next: commands.onNext,
    previous: commands.onPrevious,
    restart: commands.onEnter,
    group: () => ops.playTrackGroup({ tracks: [player.card('a'), player.card('b')] }),
    seek: () => ops.seekTo(0.5),
    fade: () => ops.fadeStopAll(1),
    stop: ops.stopAll,
    'other output': () => ops.changeOutput('desk'),
    'back to the computer': () => ops.changeOutput('default'),
    'another show': () => ops.chooseProject('other'),
  }
  const all = Object.entries(steps)
  for (const [at, [first, begin]] of all.entries()) {
    for (const [other, [second, contradict]] of all.entries()) {
      // In turns, so that every command is met both at once and in the middle of its work.
      const pause = (at + other) % 2 ? 0 : 0.004
      void begin()
      await player.advance(pause)
      void contradict()
      await player.advance(pause)
      void ops.playCue(player.card('c'))
      await player.advance(2)
      const heard = { ...player.heard(), ...player.heard('desk') }
      const { playingIds, playingId, errorNotice, pendingNavigationId } = player.store.get()
      expect(
        { heard, playingIds, playingId, errorNotice, pendingNavigationId },
        `${first}, then ${second}, ${pause} s apart`,
      ).toEqual({
        heard: { c: 1 },
        playingIds: ['c'],
        playingId: 'c',
        errorNotice: null,
        pendingNavigationId: null,
      })
    }
  }
}, 30_000)
