/*
 * Checks the output effects by sending known sounds through the engine and recording what comes
 * out. Steady noise serves to compare levels with and without an effect, for the equaliser against
 * its drawn curve and for the compressor against silence about its own gain. A pure tone serves to
 * find crackles while the controls move. The tests share one engine, so the noise is taken off
 * after each of them.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { eqResponseDb } from '../../src/page/effects/rack/curves'
import { normalizeOutputFx } from '../../src/shared/audio/output-fx'
import { EngineApp } from '../harness/engine-app'
import type { Recording } from '../harness/sound'

/** A busy machine drops sound now and then, which no effect can help: only what fails each time is a fault. */
const WITH_DROPOUTS = { retry: 4 }

let app: EngineApp
beforeAll(async () => {
  app = await EngineApp.open()
})
afterAll(() => app?.end())

/** White noise that repeats every 0.2 s: each second of it is the same, so two recordings can be compared exactly. */
const playNoise = (level: number) =>
  app.run(async ({ engine }, level) => {
    const context = await engine.resumeContext(100)
    // At 48000 Hz these are 9600 samples. A sound that repeats five times a second has energy only
    // at multiples of 5 Hz, so the frequencies that the equaliser test listens to must be such
    // multiples.
    const buffer = context.createBuffer(1, context.sampleRate / 5, context.sampleRate)
    let state = 1
    buffer.getChannelData(0).forEach((_, at, samples) => {
      // The fixed start gives the same noise at each call. The state stays from 1 to 2147483646
      // and the product below 2^53, so no digit is lost.
      state = (state * 16807) % 2147483647
      // Dividing by half the modulus gives 0 to 2, and less 1 that is -1 to 1. The first state,
      // 16807, becomes about -0.99998 times the level.
      samples[at] = level * (state / 1073741823.5 - 1)
    })
    const noise = new AudioBufferSourceNode(context, { buffer, loop: true })
    noise.connect(engine.masterGain!)
    noise.start()
    globalThis.stopNoise = () => noise.disconnect()
  }, level)
declare global {
  /** In the page. */
  var stopNoise: (() => void) | undefined
}
afterEach(() => app.run(() => globalThis.stopNoise?.()))

async function hear(settings: object) {
  await app.run(({ engine }, settings) => engine.setOutputFx(settings), settings)
  // Leaves time for the change to settle, so that the recording holds the steady sound.
  await sleep(300)
  return app.sound.record('main', 1)
}

/** How much louder one frequency is than before. */
const difference = (heard: Recording, before: Recording, hertz: number) =>
  heard.levelOf(hertz) - before.levelOf(hertz)

test('the equaliser sounds as its graph is drawn, with every shape of filter', WITH_DROPOUTS, async () => {
  const shapes = [
    {
      ...{ low: 9, lowMid: -8, highMid: 6, high: -9 },
      bands: { low: { frequency: 200 }, lowMid: { q: 3 }, highMid: { q: 0.4 }, high: { frequency: 7000 } },
    },
    { bands: { low: { type: 'highpass', frequency: 150 }, high: { type: 'lowpass', frequency: 6000 } } },
  ]
  await playNoise(0.15)
  // The drawn curve is worked out for a sample rate, so it must get the one at which the sound is
  // made.
  const rate = await app.run(({ engine }) => engine.audioContext!.sampleRate)
  const flat = await hear({})
  for (const eq of shapes) {
    // The same object goes to the engine and to the curve, so that a difference between them can't
    // come from the settings.
    const settings = normalizeOutputFx({ enabled: true, eq })
    const heard = await hear(settings)
    for (const hertz of [30, 60, 125, 250, 500, 1000, 2000, 4000, 8000, 15000]) {
      const drawn = eqResponseDb(settings, hertz, rate)
      expect(Math.abs(difference(heard, flat, hertz) - drawn), `${hertz} Hz`).toBeLessThan(0.2)
    }
  }
})

test('the compressor makes nothing quiet louder', WITH_DROPOUTS, async () => {
  // A peak of 0.003 is about -50 dB, below the thresholds of -40 and -30 that are set here. There
  // is nothing to turn down, so gain that the compressor adds by itself would show.
  await playNoise(0.003)
  const before = (await hear({})).level()
  for (const settings of [{}, { threshold: -40, ratio: 10 }, { threshold: -30, knee: 40, ratio: 20 }]) {
    const heard = await hear({ enabled: true, compressor: { enabled: true, ...settings } })
    expect(Math.abs(heard.level() - before), JSON.stringify(settings)).toBeLessThan(0.3)
  }
})

test('controls that are turned fast don’t crackle', WITH_DROPOUTS, async () => {
  await app.run((page) => page.load('tone', { hertz: 200, seconds: 20, level: 0.2 }))
  const recording = app.sound.record('main', 6)
  await app.run(async (page) => {
    await page.start('tone')
    await new Promise((resolve) => setTimeout(resolve, 500))
    // Each turn maps 0 to 1 onto the range of its controls. The frequency grows by equal ratios:
    // 20 Hz at 0, about 632 at 0.5 and 20000 at 1.
    const turns: ((part: number) => object)[] = [
      (part) => ({ eq: { low: 24 * part - 12, lowMid: 12 - 24 * part } }),
      (part) => ({ eq: { lowMid: 12, bands: { lowMid: { frequency: 20 * 1000 ** part, q: 1 } } } }),
      (part) => ({ eq: { bands: { low: { type: 'highpass', frequency: 20 + 300 * part } } } }),
      (part) => ({ tube: { enabled: true, drive: 18 * part, warmth: 100 * part, mix: 100 * part } }),
      (part) => ({ compressor: { enabled: true, threshold: -50 * part, ratio: 1 + 19 * part } }),
      (part) => ({ compressor: { enabled: true, knee: 40 * part, makeup: 24 * part - 12 } }),
    ]
    for (const turn of turns) {
      // Six turns of 41 steps are 246 frames, about 4.1 s at 60 frames a second. With the half
      // second before them they fit into the 6 s that are recorded.
      for (let step = 0; step <= 40; step++) {
        page.engine.setOutputFx({ enabled: true, ...turn(step / 40) })
        await new Promise(requestAnimationFrame)
      }
    }
    page.engine.setOutputFx({})
  })
  const heard = await recording
  expect(heard.bend(0.6)).toBeLessThan(0.003)
})
