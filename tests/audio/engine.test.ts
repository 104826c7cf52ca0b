/*
 * Plays tones through the engine in a running app, records what arrives at an output and judges
 * the recording by bend, pitch and level. `app.run` works on the page, while `app.sound` records
 * and unplugs the outputs around it. The tests share one app, so most of them find what earlier
 * ones left there; those that route or unplug outputs call `reopen` first.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { EngineApp } from '../harness/engine-app'
import { OUTPUT_LABELS } from '../harness/sound'

/** Where a tone of half the full scale stands, in dB. */
const HALF = -9

/** A busy machine drops sound now and then, which no engine can help: only what fails each time is a fault. */
const WITH_DROPOUTS = { retry: 4 }

let app: EngineApp
/**
 * Serves as the first opening too, when there is no app to end yet.
 */
const reopen = async () => {
  await app?.end()
  app = await EngineApp.open()
}
beforeAll(reopen)
afterAll(() => app?.end())

/** Records an output while something happens. */
async function hear(seconds: number, run: () => Promise<unknown>, output: 'main' | 'monitor' = 'main') {
  // Not awaited here, so that the recording is under way when `run` begins. Times in the result
  // therefore count from about 0.2 s before the action, and `run` has to fit into what is left of
  // `seconds`.
  const recording = app.sound.record(output, seconds)
  await sleep(200)
  await run()
  return recording
}

test('whatever moves while a card sounds, nothing clicks', WITH_DROPOUTS, async () => {
  await app.run((page) => page.load('tone', { hertz: 200, seconds: 30 }, { fadeIn: 0.3 }))
  const heard = await hear(6, () =>
    app.run(async (page) => {
      const pause = (ms = 250) => new Promise((resolve) => setTimeout(resolve, ms))
      await page.start('tone')
      await pause(500)
      await page.seek('tone', 20)
      await pause()
      page.edit('tone', { volumeRatio: 40, channelMode: 'left-to-both' })
      await pause()
      page.edit('tone', {})
      page.engine.setMasterVolume(50)
      await pause()
      page.engine.setMasterVolume(100)
      page.engine.setDucking(true, 25)
      await pause()
      page.engine.setDucking(false, 25)
      await pause()
      const settings = [
        { eq: { low: 3 } },
        { eq: { bands: { low: { type: 'highpass', frequency: 60 } } } },
        { tube: { enabled: true } },
        { compressor: { enabled: true } },
        { enabled: false },
      ]
      for (const change of settings) {
        // The change is spread last, so `enabled: false` in the fifth one wins over the `true`
        // before it.
        page.engine.setOutputFx({ enabled: true, ...change })
        await pause()
      }
      await page.stop('tone', 0.4)
      await page.start('tone')
      await pause(400)
      // Even a stop with 0 falls under the limit for the bend, since the recording is still
      // running.
      await page.stop('tone', 0)
      page.remove('tone')
    }),
  )
  expect(heard.bend()).toBeLessThan(0.01)
  expect(heard.pitch(0.8, 1)).toBeCloseTo(200, 0)
  // The pauses add up to 3.4 s, after 0.2 s of lead. By 5.5 s the card is long stopped and
  // removed, and anything still heard has been left behind.
  expect(heard.level(5.5)).toBeLessThan(-90)
})

test('the passes of a loop meet without a click', WITH_DROPOUTS, async () => {
  // With half a period left over, the end doesn't fit the beginning.
  await app.run((page) => page.load('loop', { hertz: 200.5, seconds: 1 }, { loop: true }))
  const heard = await hear(4, () =>
    app.run(async (page) => {
      await page.start('loop')
      page.loop('loop')
      // Passes of 1 s meet three times in 3.5 s, and with the lead and the stop this still fits
      // into the 4 s recorded.
      await new Promise((resolve) => setTimeout(resolve, 3500))
      await page.stop('loop', 0.1)
    }),
  )
  // The tone itself begins with a bend of 0.013.
  expect(heard.bend(0.5)).toBeLessThan(0.02)
})

test(
  'far too loud music leaves clean, through the limiter, and lights the lamps',
  WITH_DROPOUTS,
  async () => {
    const lamps = () =>
      app.run(async (page) => {
        // Each report replaces the one before, so the answer is the newest state after 300 ms.
        // Without a report it stays empty, which matches neither expectation.
        let lit: boolean[] = []
        const meters = page.engine.analysis.subscribeMeters(({ clipping }) => {
          lit = [...clipping]
        })
        await new Promise((resolve) => setTimeout(resolve, 300))
        meters.dispose()
        return lit
      })
    await app.run((page) => page.load('soft', { hertz: 200, seconds: 3 }))
    await app.run((page) => page.start('soft'))
    // The counterproof: lamps that were lit all the time would pass the check of the loud tone.
    expect(await lamps()).toEqual([false, false])
    await app.run((page) => page.remove('soft'))
    await app.run((page) => page.load('loud', { hertz: 200, seconds: 3, level: 4 }))
    const heard = await hear(2, () => app.run((page) => page.start('loud')))
    // The loud tone lasts 3 s and began about 0.2 s into the 2 s recording, so some 1.2 s of it
    // are left for the lamps to be read.
    expect(await lamps()).toEqual([true, true])
    // A pure tone that just reaches full scale stands at -3 dB; cut off there, it would be louder.
    expect(heard.level(1, 2)).toBeCloseTo(-3, 1)
    expect(heard.bend(1, 2)).toBeLessThan(0.002)
  },
)

test('a file with broken samples silences nobody else', WITH_DROPOUTS, async () => {
  await app.run((page) => {
    // The equalizer puts a filter into the common path. A recursive filter feeds on its own
    // output, so one NaN that got in would stay there after the broken file has ended.
    page.engine.setOutputFx({ enabled: true, eq: { low: 0.1 } })
    return page.load('good', { hertz: 300, seconds: 5 })
  })
  await app.run((page) => page.load('broken', { hertz: 700, seconds: 1, brokenAt: 0.3 }))
  const heard = await hear(3, () =>
    app.run((page) => Promise.all([page.start('good'), page.start('broken')])),
  )
  // By 2 s the broken file, 1 s long, is over, and the good one must sound alone and at its full
  // level.
  expect(heard.pitch(2)).toBeCloseTo(300, 0)
  // Half the full scale is 6 dB down, and the mean power of a sine another 3 dB, which makes -9.
  expect(heard.level(2)).toBeCloseTo(HALF, 0)
})

test('hundreds of starts and seeks later, nothing is left over', WITH_DROPOUTS, async () => {
  const round = (times: number) =>
    app.run(async (page, times) => {
      for (let index = 0; index < times; index++) {
        await page.load('tone', { hertz: 200, seconds: 1 })
        await page.start('tone')
        await page.seek('tone', 0.5)
        await page.stop('tone', 0)
        page.remove('tone')
      }
    }, times)
  // What is set up once and then kept should exist before the first count, so that only growth
  // from round to round is measured. Over the 200 rounds that follow, a single stage left behind
  // in every tenth would already break the limit of 20.
  await round(10)
  const before = await app.holds()
  await round(200)
  const after = await app.holds()
  // One deck more may be waiting for its last sound to fade.
  expect(after.stages).toBeLessThan(before.stages + 20)
  expect(after.heap).toBeLessThan(before.heap * 1.2)
})

test('each bus plays on its own output, and a lost programme output is replaced', WITH_DROPOUTS, async () => {
  // The messages are compared as a whole list at the end, so one from an earlier test would make
  // this one fail.
  await reopen()
  const outputs = await app.run((page) => page.outputs())
  const [main, monitor] = [outputs[OUTPUT_LABELS.main]!, outputs[OUTPUT_LABELS.monitor]!]
  await app.run((page) => page.load('hall', { hertz: 300, seconds: 20 }))
  await app.run((page) => page.load('ahead', { hertz: 900, seconds: 20 }, {}, 'monitor'))
  expect(await app.run((page, device) => page.engine.prepareMonitorOutput(device), monitor)).toBe(true)
  await app.run((page, device) => page.follow(device), main)
  await app.run((page) => Promise.all([page.start('hall'), page.start('ahead')]))
  // Both outputs are recorded at the same time, and the two pitches tell which bus arrived where.
  const [hall, ahead] = await Promise.all([app.sound.record('main', 1), app.sound.record('monitor', 1)])
  expect(hall.pitch(0.5)).toBeCloseTo(300, 0)
  expect(ahead.pitch(0.5)).toBeCloseTo(900, 0)

  // With the 900 Hz tone gone, a 300 Hz tone on the monitor output can only be the programme that
  // moved there.
  await app.run((page) => page.stop('ahead', 0))
  await app.sound.unplug('main')
  await sleep(3000)
  const rescued = await app.sound.record('monitor', 0.5)
  expect(rescued.pitch()).toBeCloseTo(300, 0)
  // Exactly one message: a loss that was announced twice would fail here.
  expect(await app.run((page) => page.messages)).toEqual(['fallback: true'])
})

test('an output that is changed again and again plays on', WITH_DROPOUTS, async () => {
  await reopen()
  const { [OUTPUT_LABELS.main]: main, [OUTPUT_LABELS.monitor]: side } = await app.run((page) =>
    page.outputs(),
  )
  await app.run((page) => page.load('hall', { hertz: 300, seconds: 20 }))
  await app.run((page) => page.start('hall'))
  await app.run(
    async (page, devices) => {
      // One after another, with repeats and the id 'gone' among them. The last is the monitor's
      // device, so that is where the tone has to be in the end.
      for (const device of devices) await page.engine.routeOutput(device)
    },
    ['default', side!, main!, main!, 'default', 'gone', 'default', 'default', side!],
  )
  await sleep(300)
  const [before, now] = await Promise.all([app.sound.record('main', 0.5), app.sound.record('monitor', 0.5)])
  // The main output was chosen twice on the way; nothing may go on sounding there.
  expect(before.level()).toBeLessThan(-90)
  expect(now.pitch()).toBeCloseTo(300, 0)
})

test('a lost monitor output leaves the programme alone', WITH_DROPOUTS, async () => {
  await reopen()
  const outputs = await app.run((page) => page.outputs())
  await app.run((page) => page.load('hall', { hertz: 300, seconds: 20 }))
  await app.run((page) => page.load('ahead', { hertz: 900, seconds: 20 }, {}, 'monitor'))
  await app.run((page, device) => page.engine.prepareMonitorOutput(device), outputs[OUTPUT_LABELS.monitor]!)
  await app.run((page, device) => page.follow(device), outputs[OUTPUT_LABELS.main]!)
  await app.run((page) => Promise.all([page.start('hall'), page.start('ahead')]))
  // The loss comes about 0.2 s into the recording of the main output, and the checks start at 2 s,
  // which leaves some 1.8 s for things to settle.
  const heard = await hear(4, () => app.sound.unplug('monitor'))
  // The system moves the orphaned sound to the hall, where the next look at the outputs ends it.
  expect(heard.bend(2)).toBeLessThan(0.002)
  expect(heard.pitch(2)).toBeCloseTo(300, 0)
  // The output itself or the list of devices tells the loss, whichever is first.
  expect(await app.run((page) => page.messages)).toEqual([expect.stringContaining('监听')])
})
