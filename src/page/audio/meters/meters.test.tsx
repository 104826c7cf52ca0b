// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { meterDisplayLevel } from '#shared/audio/meter-scale'
import { observable } from '#shared/observable'
import { setUiPreferences } from '../../preferences/store'
import { TestAnalyser, type TestAudioContext } from '../../testing/audio-graph'
import { createTestAudio } from '../../testing/audio-host'
import { testCard } from '../../testing/card'
import { createTestEnv } from '../../testing/env'
import { trackAudioLabels, transportAudioTrack } from '../transport-audio'
import { type MeterFrame, OutputSpectrumStore, type StereoAnalysers } from './analysis-store'
import { MonitorOverloadIndicator } from './overload-lamp'
import { spectrumRanges } from './spectrum'
import { litSegments, VUMeter } from './vu-meter'

/**
 * Builds a store on a hand-driven clock and binds it to two fake analysers, so a test decides both
 * the time and the sound. `advance` counts in seconds, while `env.now()` and the deadlines count
 * in milliseconds.
 */
async function setUp() {
  const env = createTestEnv()
  const context = createTestAudio(env.clock).newContext({ latencyHint: 'playback' })
  await env.advance(0.1)
  const store = new OutputSpectrumStore(env.timer, env.now)
  const pair = [new TestAnalyser(context as never), new TestAnalyser(context as never)] as const
  for (const analyser of pair) analyser.fftSize = 4096
  const analysers = { left: pair[0], right: pair[1] } as unknown as StereoAnalysers
  store.bind(analysers)
  /** One sample in each window, so that the peak is exact. */
  const peak = (level: number) => {
    for (const analyser of pair) analyser.samples = (index) => (index === 0 ? level : 0)
  }
  // The same context the analysers were made on, cast so that a test can change its state.
  const stages = context as unknown as TestAudioContext
  return { env, store, analysers, pair, peak, stages }
}

describe('analysis of the output', () => {
  it('works only while somebody looks', async () => {
    const { env, store, peak } = await setUp()
    peak(0.5)
    // Binding alone must start no timer; `waiting` counts the timers still pending on the test
    // clock.
    expect(env.clock.waiting).toBe(0)
    const frames: boolean[] = []
    // The `false` subscribes without asking for work: one blank frame arrives, and a whole second
    // passes with no timer and no second frame.
    const view = store.subscribeMeters((frame) => frames.push(frame.available), false)
    await env.advance(1)
    expect([frames, env.clock.waiting]).toEqual([[false], 0])
    view.setActive(true)
    await env.advance(0.1)
    expect(frames.slice(-2)).toEqual([true, true])
    view.dispose()
    expect(env.clock.waiting).toBe(0)
  })

  it('shows a peak at once, holds it, and lets it fall', async () => {
    const { env, store, peak } = await setUp()
    let frame!: MeterFrame
    // Subscribed first on purpose, so that its exception comes before the view that is checked.
    // The frames below arrive only if the store contains the failure.
    store.subscribeMeters(() => {
      throw new Error('a view that fails stops no other')
    })
    store.subscribeMeters((one) => {
      frame = one
    })
    // A sample of 1.2 is 20·log10(1.2) ≈ 1.58 dB, above full scale, so it also counts as clipping
    // and sets an overload deadline about ten seconds ahead.
    peak(1.2)
    await env.advance(0.04)
    expect(frame.db[0]).toBeCloseTo(1.58, 2)
    expect([frame.clipping[0], frame.overloadUntil[0] > env.now() + 9900]).toEqual([true, true])
    peak(0)
    await env.advance(1)
    // After one second of silence the level has dropped by about 26 dB, to roughly -24.4, while
    // the hold mark hasn't moved.
    expect([frame.db[0], frame.holdDb[0]]).toEqual([expect.closeTo(1.58 - 26, 0), expect.closeTo(1.58, 2)])
    await env.advance(1.5)
    // By 2.5 seconds the hold has let go and lost about 12 dB. `clipping` describes the present
    // sound, so it is false long before the overload deadline passes.
    expect(frame.holdDb[0]).toBeCloseTo(1.58 - 12, 0)
    expect(frame.clipping[0]).toBe(false)
  })

  it('is blank while the output stands still, and when the spectrum is switched off', async () => {
    const { env, store, pair, peak, stages } = await setUp()
    peak(0.5)
    for (const analyser of pair) analyser.spectrum = () => -20
    const seen = { spectrum: 0, meter: false, bands: new Float32Array() }
    store.subscribe((frame) => Object.assign(seen, { spectrum: frame.db[100], bands: frame.frequencies }))
    store.subscribeMeters((frame) => Object.assign(seen, { meter: frame.available }))
    await env.advance(2)
    expect(seen).toMatchObject({ spectrum: -20, meter: true })
    // The switch blanks the spectrum to -96 dB only. The meters share the store but must keep
    // running, or bypassing the spectrum would also stop the level display.
    store.setEnabled(false)
    await env.advance(0.1)
    expect(seen).toMatchObject({ spectrum: -96, meter: true })
    // A suspended context makes the meter unavailable, and running again brings it back without a
    // new subscription. Closing also has to leave no timer behind.
    stages.become('suspended')
    await env.advance(0.1)
    expect(seen.meter).toBe(false)
    stages.become('running')
    await env.advance(0.1)
    expect(seen.meter).toBe(true)
    stages.become('closed')
    await env.advance(0.1)
    expect([seen.meter, env.clock.waiting]).toEqual([false, 0])
  })

  it('lays its bands out on a logarithmic scale', () => {
    // A bin is 48000 / 4096 ≈ 11.72 Hz wide, so bin 2 lies near 23 Hz and bin 1707 near 20 kHz.
    // The lowest band covers one bin and the highest 62, since equal steps on a logarithmic scale
    // grow wider in hertz.
    const ranges = spectrumRanges(48000, 4096)
    expect([ranges[0], ranges[191]]).toMatchObject([
      { first: 2, last: 2 },
      { first: 1646, last: 1707 },
    ])
    // At 22050 Hz nothing above 11025 Hz exists, so the top band has to end lower; the bound is
    // 98% of that limit.
    expect(spectrumRanges(22050, 4096)[191]!.frequency).toBeLessThan(10804.5)
  })

  it('stands at 0.85 for full scale on every meter', () => {
    const levels = [Number.NaN, -70, -60, 0, 6, 20].map(meterDisplayLevel)
    expect(levels).toEqual([0, 0, 0, 0.85, 1, 1])
    // Full scale lights 17 of 20 segments, the same 0.85 as on the continuous scale.
    expect([-18, 0, 5].map(litSegments)).toEqual([12, 17, 20])
  })
})

it('overload lamps go out on time, with the latest over, and cost nothing while hidden', async () => {
  const env = createTestEnv()
  const lamps: string[] = []
  const indicator = new MonitorOverloadIndicator((pair) => lamps.push(pair.join()), env)
  const start = env.now()
  indicator.update([start + 10000, 0])
  await env.advance(5)
  // Moves the deadline while the first timer is pending. That timer still fires at 10 seconds,
  // finds 5 seconds left and sets another, without painting because the pair is unchanged.
  indicator.update([start + 15000, 0])
  await env.advance(9.9)
  expect(lamps).toEqual(['true,false'])
  await env.advance(0.2)
  expect(lamps).toEqual(['true,false', 'false,false'])
  // Lit and then hidden: the timer is dropped and the deadline passes unseen. Showing the view
  // compares the deadline with the clock again and paints the lamp out.
  indicator.update([env.now() + 1000, 0])
  indicator.setVisible(false)
  expect(env.clock.waiting).toBe(0)
  await env.advance(2)
  indicator.setVisible(true)
  expect(lamps.at(-1)).toBe('false,false')
})

describe('stereo meter', () => {
  // React expects this flag wherever `act` is used and warns without it.
  beforeEach(() => vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true))
  afterEach(() => {
    vi.unstubAllGlobals()
    // The preferences outlive a test, so the language is put back for the next one.
    setUiPreferences({ locale: 'zh' })
  })

  it('touches its segments without drawing again, and speaks the language of the window', async () => {
    const { env, store, analysers, peak } = await setUp()
    const engine = { analysis: store, stereoAnalysers: observable<StereoAnalysers | null>(analysers) }
    const root = createRoot(document.body.appendChild(document.createElement('div')))
    const draw = (active: boolean) =>
      act(async () => root.render(<VUMeter engine={engine} active={active} />))
    const bar = () => document.querySelector('[role=meter]')!
    const lit = () => bar().querySelectorAll('.on').length
    await draw(true)
    peak(1)
    await env.advance(0.05)
    // Nothing is rendered between `peak` and this check, so the lit segments come from direct
    // writes to the DOM.
    expect([lit(), bar().getAttribute('aria-valuenow')]).toEqual([17, '17'])
    peak(0.125)
    await env.advance(2)
    // 0.125 is about -18 dB, hence 12 segments. Two seconds are needed because the level falls
    // gradually instead of jumping down.
    expect([lit(), bar().querySelectorAll('.low.on').length]).toEqual([12, 12])
    await act(async () => setUiPreferences({ locale: 'en' }))
    expect(bar().getAttribute('aria-label')).toBe('Left channel level')
    await draw(false)
    expect([lit(), env.clock.waiting]).toEqual([0, 0])
    await act(async () => root.unmount())
    expect(store.stats().meterSubscribers).toBe(0)
  })
})

describe('how the transport card is heard', () => {
  const card = testCard('a', { playbackRate: 1.5, pitchSemitones: 3, src: '/media/new' })
  // A deck that still plays an older file than the card names, with another pitch and a rate of
  // its own.
  const deck = (patch: object = {}) => ({
    audio: { playbackRate: 0.955 } as HTMLAudioElement,
    sourceUrl: '/media/old',
    assetTrack: { ...card, src: '/media/old', pitchSemitones: -3 },
    disposed: false,
    ...patch,
  })

  // A live deck gives the rate, read from its audio element. The pitch belongs to the file: the
  // deck's old track supplies it while that file plays, and the card does once `sourceUrl` matches
  // its `src`. A disposed deck counts for nothing.
  it.each([
    ['by the card alone', null, ['变速 150%', '已变调 +3']],
    ['by the old file that still plays', deck(), ['变速 95.5%', '已变调 -3']],
    ['by its own file', deck({ sourceUrl: '/media/new' }), ['变速 95.5%', '已变调 +3']],
    ['after the end of the deck', deck({ disposed: true }), ['变速 150%', '已变调 +3']],
  ])('%s', (_, deck, labels) => {
    expect(trackAudioLabels(transportAudioTrack(card, deck))).toEqual(labels)
  })

  it('is not mentioned where it is as recorded', () => {
    // A rate this close to 1 counts as unchanged, and a shift of 13 or of 2.5 semitones yields no
    // label.
    const values = [{ playbackRate: 1.000001 }, { pitchSemitones: 13 }, { pitchSemitones: 2.5 }]
    const labels = values.map((patch) => trackAudioLabels(testCard('a', patch)))
    expect(labels).toEqual([[], [], []])
    expect(trackAudioLabels({ kind: 'note', playbackRate: 2 })).toEqual([])
  })
})
