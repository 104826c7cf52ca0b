import { describe, expect, it, vi } from 'vitest'
import { TestAudioContext } from '../../testing/audio-graph'
import type { TestParam } from '../../testing/audio-param'
import { testCard } from '../../testing/card'
import { HELD_SECONDS } from '../decoders/decoder'
import { createTestEngine } from '../testing'
import { confirmPlaybackHistory } from './begin'
import { disposeDeck, trimIdleDecks } from './disposal'
import { confirmEnvelope, continueCueEnvelope, openEnvelope, silenceDeck } from './envelope'
import { trackForDeck, trackGain } from './gain'
import { PausedSeekPositions } from './paused-positions'
import { loopDeckSmoothly, seekDeckSmoothly } from './seek'
import { applyDeckSettings, setDeckLoudnessEnabled } from './settings'
import { stopDeckWithFade } from './stopping'

describe('gain of a card', () => {
  const measured = {
    mediaId: 'm',
    loudnessMeasurementMediaId: 'm',
    loudnessAnalysisStatus: 'measured',
    loudnessGainDb: 12,
    loudnessTruePeakDb: -6,
  } as const

  it.each([
    ['its volume', { volumeRatio: 50 }, 0.5],
    ['no volume stored', {}, 1],
    ['loudness gain, held below full scale', measured, 10 ** (4.4 / 20)],
    ['loudness measured on another file', { ...measured, loudnessMeasurementMediaId: 'other' }, 1],
  ])('%s', (_, patch, gain) => {
    expect(trackGain(testCard('a', patch))).toBeCloseTo(gain, 6)
  })
})

describe('a sounding card', () => {
  it('fades in, stands, and fades out to its out point, in real seconds', async () => {
    const { play, advance, level } = createTestEngine()
    await play('a', { fadeIn: 2, fadeOut: 4, cueOut: 9, playbackRate: 2 })
    await advance(0.5)
    expect(level('a')).toBeCloseTo(0.5, 2)
    await advance(1)
    expect(level('a')).toBe(1)
    await advance(2)
    expect(level('a')).toBeCloseTo(0.25, 2)
    await advance(1)
    expect(level('a')).toBeCloseTo(0, 3)
  })

  it('fades in from its first sample, however late the page hears of the start', async () => {
    const { play, advance, level } = createTestEngine()
    const { deck, track } = await play('a', { fadeIn: 0.1 })
    stopDeckWithFade(deck, track, 0, 'rewind', vi.fn())
    await advance(0.1)
    openEnvelope(deck, track)
    void deck.audio.play()
    await advance(0.05 + HELD_SECONDS)
    expect(level('a')).toBeCloseTo(0.5, 1)
    confirmEnvelope(deck, track)
    await advance(0.025)
    expect(level('a')).toBeCloseTo(0.75, 1)
  })

  it.each([9.5, 9.05])('that goes on %s s into the file never gets louder on its way out', async (from) => {
    const { play, advance, level } = createTestEngine()
    const { deck, track } = await play('a', { fadeIn: 0.1, fadeOut: 1 })
    stopDeckWithFade(deck, track, 0, 'pause', vi.fn())
    deck.moveTo(from)
    await advance(0.1)
    openEnvelope(deck, track)
    void deck.audio.play()
    await advance(0.2)
    const before = level('a')
    confirmEnvelope(deck, track)
    await advance(0.01)
    expect(level('a')).toBeLessThan(before)
    expect(level('a')).toBeGreaterThan(before / 2)
  })

  it.each([
    ['an out point inside the file', { cueOut: 5 }, 5],
    ['the end of a pass', { loop: true }, 10],
  ])('has fallen silent with the last sound that is held at %s', async (_, patch, end) => {
    const { play, advance } = createTestEngine()
    const { deck, media } = await play('a', patch)
    await advance(end - 0.01 + HELD_SECONDS - media.currentTime)
    expect(deck.envelope.gain.value).toBe(1)
    await advance(0.006)
    expect(deck.envelope.gain.value).toBeCloseTo(0, 6)
  })

  it('glides to a changed volume and keeps a running fade-in', async () => {
    const { play, advance, level } = createTestEngine()
    const a = await play('a')
    const b = await play('b', { fadeIn: 4 })
    await advance(1)
    continueCueEnvelope(a.deck, { ...a.track, volumeRatio: 50 })
    continueCueEnvelope(b.deck, b.track)
    await advance(0.015 + HELD_SECONDS)
    expect(level('a')).toBeCloseTo(0.75, 1)
    await advance(0.985)
    expect([level('a'), level('b')]).toEqual([0.5, expect.closeTo(0.5, 1)])
  })

  it('is edited in the moment of its start without a new rise', async () => {
    const { play, advance, level } = createTestEngine()
    const { deck, track } = await play('a')
    // The audio thread has not told of the start yet.
    Object.defineProperty(deck.envelope.gain, 'value', { value: 0, configurable: true })
    continueCueEnvelope(deck, track)
    Reflect.deleteProperty(deck.envelope.gain, 'value')
    await advance(0.005)
    expect(level('a')).toBe(1)
  })

  it('is heard from the first moment of a new pass, whenever the audio clock goes on', async () => {
    const { play } = createTestEngine()
    const { deck, track } = await play('a', { loop: true, fadeOut: 1 })
    const now = deck.envelope.context.currentTime
    const turn = now + 0.5
    deck.exchange = { certain: true, end: 0, turn, cancel: vi.fn() }
    const clock = vi.spyOn(TestAudioContext.prototype, 'currentTime', 'get')
    const first = new Set<number>()
    for (let looks = 0; looks < 20; looks++) {
      let left = looks
      clock.mockImplementation(() => (left-- > 0 ? now : now + 0.02))
      continueCueEnvelope(deck, track)
      first.add((deck.envelope.gain as unknown as TestParam).valueAt(turn + 0.001))
    }
    clock.mockRestore()
    expect([...first]).toEqual([1])
  })

  it('keeps the values of its file when the card names another one', async () => {
    const { play } = createTestEngine()
    const { deck, track } = await play('a', { pitchSemitones: 2 })
    const edited = { ...track, src: '/media/new', duration: 5, pitchSemitones: 3, volumeRatio: 40 }
    expect(trackForDeck(deck, edited)).toMatchObject({
      src: '/media/a',
      duration: 10,
      pitchSemitones: 2,
      volumeRatio: 40,
    })
  })

  it('follows an edit of its card once, and a switch of the loudness without applying all again', async () => {
    const { play, advance, level } = createTestEngine()
    const { deck, track } = await play('a')
    deck.armCueEnd = vi.fn()
    const edited = { ...track, volumeRatio: 50, playbackRate: 1.5 }
    applyDeckSettings(deck, edited)
    applyDeckSettings(deck, edited)
    expect(deck.armCueEnd).toHaveBeenCalledTimes(1)
    expect(setDeckLoudnessEnabled(deck, edited, false)).toBe(true)
    applyDeckSettings(deck, edited)
    expect(deck.armCueEnd).toHaveBeenCalledTimes(2)
    await advance(0.1)
    expect([deck.audio.playbackRate, level('a')]).toEqual([1.5, 0.5])
  })

  it('counts as played once for each start', async () => {
    const { play } = createTestEngine()
    const { deck } = await play('a')
    expect([confirmPlaybackHistory(deck), confirmPlaybackHistory(deck)]).toEqual([true, false])
    deck.generation += 1
    expect(confirmPlaybackHistory(deck)).toBe(true)
  })
})

describe('stopping', () => {
  it('joins a second stop, with one completion that rewinds', async () => {
    const { play, advance, level } = createTestEngine()
    const { deck, track } = await play('a', { cueIn: 1 })
    const stopped = vi.fn()
    stopDeckWithFade(deck, track, 2, 'pause', stopped)
    await advance(1)
    expect(level('a')).toBeCloseTo(0.25, 2)
    stopDeckWithFade(deck, track, 5, 'rewind', vi.fn())
    await advance(0.99)
    expect(stopped).not.toHaveBeenCalled()
    await advance(0.02)
    expect(stopped.mock.calls).toEqual([['rewind']])
    expect([deck.audio.paused, deck.audio.currentTime, deck.playRequested]).toEqual([true, 1, false])
  })

  it('never fades past the out point, and shortens a running fade only when asked to', async () => {
    const { play, advance } = createTestEngine()
    const { deck, track } = await play('a')
    await advance(7)
    const stopped = vi.fn()
    stopDeckWithFade(deck, track, 60, 'rewind', stopped)
    expect(deck.stopRequest!.deadline - deck.envelope.context.currentTime).toBeCloseTo(3, 1)
    stopDeckWithFade(deck, track, 1, 'rewind', vi.fn())
    expect(deck.stopRequest!.deadline - deck.envelope.context.currentTime).toBeCloseTo(3, 1)
    stopDeckWithFade(deck, track, 1, 'rewind', vi.fn(), true)
    await advance(1.01)
    expect(stopped).toHaveBeenCalledTimes(1)
  })

  it('is immediate for 0 seconds, in place of a running fade, and lets what is held die away', async () => {
    const { play, advance } = createTestEngine()
    const { deck, track } = await play('a')
    await advance(1)
    const [first, second] = [vi.fn(), vi.fn()]
    stopDeckWithFade(deck, track, 3, 'rewind', first)
    stopDeckWithFade(deck, track, 0, 'rewind', second)
    expect(second).toHaveBeenCalledTimes(1)
    await advance(HELD_SECONDS / 2)
    expect(deck.envelope.gain.value).toBeCloseTo(0.5, 1)
    await advance(HELD_SECONDS / 2)
    expect(deck.envelope.gain.value).toBe(0)
    await advance(5)
    expect(first).not.toHaveBeenCalled()
  })

  it('is not held back by an output that stands still', async () => {
    const { play, advance, audio } = createTestEngine()
    const { deck, track } = await play('a')
    const stopped = vi.fn()
    stopDeckWithFade(deck, track, 1, 'rewind', stopped)
    audio.contexts[0]!.become('interrupted')
    await advance(1.01)
    expect(stopped).toHaveBeenCalledTimes(1)
  })
})

describe('seeking', () => {
  const options = (track: ReturnType<typeof testCard>) => ({
    current: () => true,
    track: () => track,
    committed: vi.fn(),
    failed: vi.fn(),
  })

  it('dips, moves in silence and rises into the fade-out at the new place', async () => {
    const { play, advance, level } = createTestEngine()
    const { deck, track, media } = await play('a', { fadeOut: 4 })
    media.seekMs = 100
    const seek = options(track)
    seekDeckSmoothly(deck, 8, seek)
    await advance(0.008)
    expect(level('a')).toBeCloseTo(0.5, 1)
    expect(media.currentTime).toBeLessThan(1)
    await advance(0.05)
    expect(seek.committed).toHaveBeenCalledWith(8)
    expect(deck.envelope.gain.value).toBe(0)
    await advance(0.13)
    expect(deck.seekTransition).toBeUndefined()
    expect(level('a')).toBeCloseTo((1.93 / 4) ** 2, 2)
    await advance(1.9)
    expect(level('a')).toBeLessThan(0.001)
  })

  it('meets a clock that runs on in one silence, however long the decoder takes', async () => {
    const { env, play, advance, level } = createTestEngine()
    const { deck, track, media } = await play('a')
    const clock = () => 4 + env.now() / 1000
    media.seekMs = 250
    seekDeckSmoothly(deck, clock, options(track))
    await advance(0.2)
    media.seekMs = 20
    const levels: number[] = []
    while (deck.seekTransition) {
      levels.push(level('a'))
      await advance(0.002)
    }
    expect(Math.max(...levels)).toBe(0)
    expect(Math.abs(clock() - deck.position)).toBeLessThan(0.01)
  })

  it('begins a loop pass at the in point, in silence until the decoder is there', async () => {
    const { play, advance, level } = createTestEngine()
    const { deck, track, media } = await play('a', { cueIn: 2, cueOut: 4, fadeIn: 1, loop: true })
    media.seekMs = 50
    loopDeckSmoothly(deck, options(track))
    await advance(0.05)
    expect([media.currentTime, deck.envelope.gain.value]).toEqual([2, 0])
    await advance(0.506)
    expect(level('a')).toBeCloseTo(0.5, 1)
  })

  it('fails after 5 s without the decoder, and says nothing when the card was stopped meanwhile', async () => {
    const { play, advance } = createTestEngine()
    const a = await play('a')
    const b = await play('b')
    const [lost, stopped] = [options(a.track), options(b.track)]
    a.media.seekMs = 60000
    seekDeckSmoothly(a.deck, 5, lost)
    seekDeckSmoothly(b.deck, 5, stopped)
    stopDeckWithFade(b.deck, b.track, 0, 'rewind', vi.fn())
    await advance(5)
    expect(lost.failed).not.toHaveBeenCalled()
    await advance(0.1)
    expect(lost.failed).toHaveBeenCalledTimes(1)
    expect(stopped.failed).not.toHaveBeenCalled()
  })

  it('keeps the start chosen on a stopped card for its file and bus alone', () => {
    const positions = new PausedSeekPositions()
    const card = testCard('a', { cueIn: 2, cueOut: 8 })
    expect(positions.set(card, 'main', 1)).toBe(2)
    expect(positions.get({ ...card, cueIn: 3 }, 'main')).toBe(3)
    expect(positions.get({ ...card, src: '/media/new' }, 'main')).toBeUndefined()
    expect(positions.get(card, 'main')).toBeUndefined()
  })
})

describe('channels', () => {
  it('crosses over from where a running change of mode stands', async () => {
    const { play, advance, audio } = createTestEngine()
    const { deck } = await play('a')
    const weights = () =>
      audio.contexts[0]!.nodes.filter(
        (node) => 'gain' in node && deck.channelRouter!.output === (node.outputs[0]?.to as unknown),
      ).map((node) => node.through)
    deck.channelRouter!.setMode('left-to-both')
    await advance(0.01)
    deck.channelRouter!.setMode('right-to-both')
    expect(weights()).toEqual([expect.closeTo(0.5), expect.closeTo(0.5), 0])
    await advance(0.02)
    expect(weights()).toEqual([0, 0, 1])
  })
})

describe('letting go', () => {
  it('falls once, though it is silenced again while the audio thread works', async () => {
    const { play, advance } = createTestEngine()
    const { deck } = await play('a')
    const gain = deck.envelope.gain as unknown as TestParam
    // The page sees the level that there was before the audio thread began.
    vi.spyOn(gain, 'value', 'get').mockReturnValue(1)
    silenceDeck(deck)
    await advance(HELD_SECONDS / 2)
    silenceDeck(deck)
    expect(gain.valueAt(deck.envelope.context.currentTime)).toBeCloseTo(0.5)
  })

  it('keeps the two idle decks used last and releases the others with their decoders', async () => {
    const { play, engine, audio } = createTestEngine()
    for (const id of ['a', 'b', 'c', 'd', 'sounding']) {
      const { deck, track } = await play(id)
      if (id !== 'sounding') stopDeckWithFade(deck, track, 0, 'pause', vi.fn())
    }
    const positions = new Map<string, number>()
    trimIdleDecks(engine.decks, positions, 'a')
    expect([...engine.decks.keys()]).toEqual(['a', 'd', 'sounding'])
    expect([...positions.keys()]).toEqual(['b', 'c'])
    expect(audio.media.filter((media) => media.src).map((media) => media.src)).toHaveLength(3)
  })

  it('hands its media element on to the next card, which it can not disturb any more', async () => {
    const { play, advance, level } = createTestEngine()
    const first = await play('first')
    disposeDeck(first.deck)
    await advance(0.1)
    const second = await play('second')
    expect(second.media).toBe(first.media)
    first.deck.pause()
    first.deck.moveTo(5)
    await advance(1)
    expect(level('second')).toBe(1)
    expect(second.media.currentTime).toBeLessThan(2)
  })
})
