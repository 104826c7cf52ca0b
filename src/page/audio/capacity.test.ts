import { describe, expect, it } from 'vitest'
import { type CapacityItem, PlaybackCapacity } from './capacity'

const main = (...ids: string[]): CapacityItem[] => ids.map((id) => ({ id, outputBus: 'main' }))

describe('admission of cards', () => {
  it('lets five cards sound, and each of them start again', () => {
    const capacity = new PlaybackCapacity(() => main('a', 'b', 'c', 'd', 'e'))
    expect(capacity.canReserve(main('a'))).toBe(true)
    expect(capacity.canReserve(main('f'))).toBe(false)
    expect(new PlaybackCapacity(() => []).canReserve(main('a', 'a', 'b', 'c', 'd', 'e'))).toBe(true)
    expect(new PlaybackCapacity(() => []).canReserve(main('a', 'b', 'c', 'd', 'e', 'f'))).toBe(false)
  })

  it('counts the cards that an exclusive start replaces until it sounds', () => {
    let sounding = main('a', 'b', 'c', 'd', 'e')
    const capacity = new PlaybackCapacity(() => sounding)
    const lease = capacity.reserve(main('solo'), ['main'])
    expect(lease?.isCurrent('solo')).toBe(true)
    expect(capacity.reserve(main('g'))).toBeNull()
    sounding = main('solo')
    lease?.release()
    expect(capacity.canReserve(main('g'))).toBe(true)
  })

  it('gives a card to its newest start, and takes back only what is still held', () => {
    const capacity = new PlaybackCapacity(() => [])
    const first = capacity.reserve(main('a', 'b'))!
    const second = capacity.reserve(main('a'))!
    expect([first.isCurrent('a'), first.isCurrent('b'), second.isCurrent('a')]).toEqual([false, true, true])
    first.release()
    expect([...capacity.pendingIds()]).toEqual(['a'])
    capacity.cancelBus('monitor')
    expect(second.isCurrent('a')).toBe(true)
    capacity.cancel()
    expect(second.isCurrent('a')).toBe(false)
  })

  it('drops nothing for a request that does not fit', () => {
    const capacity = new PlaybackCapacity(() => [])
    const held = capacity.reserve(main('a'))!
    expect(capacity.reserve(main('1', '2', '3', '4', '5', '6'), ['main'])).toBeNull()
    expect(held.isCurrent('a')).toBe(true)
  })
})
