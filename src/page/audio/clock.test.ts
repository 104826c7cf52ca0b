import { describe, expect, it, vi } from 'vitest'
import { PlaybackClock } from './clock'
import { followCuePosition, followTransportPosition, type Visibility } from './positions'

describe('playback clock', () => {
  it('wakes only whose value changed, once for each frame', () => {
    const clock = new PlaybackClock()
    const [a, b, both] = [vi.fn(), vi.fn(), vi.fn()]
    clock.subscribeTrack('a', a)
    clock.subscribeTrack('b', b)
    clock.subscribePrimary(both)
    clock.subscribeTrack('a', both)
    clock.publish({ a: 1, b: 1 }, 1)
    clock.publish({ a: 2, b: 1 }, 2)
    clock.publish({ a: 2, b: 1 })
    expect([a, b, both].map((listener) => listener.mock.calls.length)).toEqual([2, 1, 2])
    clock.publish({ b: 1 })
    expect(a).toHaveBeenCalledTimes(3)
    clock.setPrimary(Number.NaN)
    expect([clock.getPrimary(), clock.getTrack('a'), clock.getTransport('a')]).toEqual([0, undefined, 0])
  })
})

describe('views of a position', () => {
  function window() {
    const listeners = new Set<() => void>()
    let visible = true
    const visibility: Visibility = {
      visible: () => visible,
      onVisible(listener) {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    }
    const show = (next: boolean) => {
      visible = next
      for (const listener of listeners) listener()
    }
    return { visibility, show }
  }

  it('follow a card while it sounds, and the transport while the primary card is paused', () => {
    const clock = new PlaybackClock()
    const drawn: number[] = []
    const view = { id: 'a', active: true, primary: true }
    const stop = followCuePosition(view, (seconds) => drawn.push(seconds), clock, window().visibility)
    clock.publish({ a: 3 }, 3)
    clock.publish({}, 3.5)
    clock.publish({}, 8)
    stop()
    clock.publish({}, 9)
    expect(drawn).toEqual([0, 3, 3.5, 8])
  })

  it('draw what they show only when it changes, and nothing in a hidden window', () => {
    const clock = new PlaybackClock()
    const { visibility, show } = window()
    const drawn: number[] = []
    followTransportPosition(null, (seconds) => drawn.push(seconds), Math.floor, clock, visibility)
    for (const seconds of [0.4, 1.2, 1.9]) clock.setPrimary(seconds)
    show(false)
    clock.setPrimary(5)
    show(true)
    expect(drawn).toEqual([0, 1, 5])
  })
})
