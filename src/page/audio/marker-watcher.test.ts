/*
 * Plays a fake media element on a hand-driven clock and checks which marker links fire, when, and
 * in which loop cycle. Each test builds a deck, starts a pass, moves the clock, and calls the
 * watcher as an owner would around seeks, loops, pauses and ends. The state object is shared with
 * the watcher, so a test changes it in place and calls refresh where the watcher should notice at
 * once. The fired records keep their contexts, so a test can ask later whether a trigger is still
 * wanted.
 */
import { expect, it } from 'vitest'
import { ManualClock } from '../testing/clock'
import { TestMedia } from '../testing/media'
import { attachMarkerLinkPlayback, type MarkerLinkState, type MarkerTriggerContext } from './marker-watcher'

/** A deck of ten seconds with a link at each of these times, and a record of what fires. */
async function deck(...times: number[]) {
  let endless = false
  let asleep = 0
  const played = () => media.currentTime + asleep
  const clock = new ManualClock()
  const media = new TestMedia(clock, () => ({ seconds: 10 }))
  const state = {
    links: times.map((time) => ({ time, targetId: `to ${time}` })),
    cueIn: 0,
    cueOut: 10,
    enabled: true,
    blocked: false,
  }
  const fired: { time: number; at: number; late: number; context: MarkerTriggerContext }[] = []
  const errors: unknown[] = []
  let fails = 0
  const links = attachMarkerLinkPlayback(media as unknown as HTMLAudioElement, {
    timer: clock.timer,
    // In endless mode the time played on is folded into the range: 3.1 s with the out point at 1
    // is position 0.1 in pass 3.
    position: () => (endless ? played() % state.cueOut : media.currentTime),
    pass: () => (endless ? Math.floor(played() / state.cueOut) : 0),
    getState: (): MarkerLinkState => state,
    onTrigger({ time }, context) {
      // Lateness is in seconds of the file, so it grows with the playback rate for the same real
      // delay.
      fired.push({ time, at: clock.now(), late: media.currentTime - time, context })
      if (fails-- > 0) throw new Error(`no ${time}`)
    },
    onError: (error) => errors.push(error),
  })
  media.src = '/media/a'
  await clock.advance(0.1)
  return {
    clock,
    media,
    state,
    links,
    fired,
    errors,
    failOnce: () => {
      fails = 1
    },
    /** From now on the out point leads back to the beginning, without anybody's work. */
    repeat(out: number) {
      endless = true
      state.cueOut = out
    },
    /** The sound goes on, and nobody hears of it. */
    sleep(seconds: number) {
      asleep += seconds
    },
    times: () => fired.map(({ time }) => time),
    /** A fresh pass, as the owner starts one. */
    async start(position = 0) {
      media.currentTime = position
      // Gives the seek time to settle, since begin copies the element's seeking flag.
      await clock.advance(0.01)
      links.begin(position)
      // A pause may reject the pending play promise, which is of no interest here.
      void media.play().catch(() => {})
      await clock.settle()
    },
  }
}

it.each([0.5, 1, 2])('fires each marker at its moment at speed %d', async (rate) => {
  const { clock, media, fired, times, start } = await deck(0, 1, 1.001, 3, 10)
  media.playbackRate = rate
  await start()
  // At half speed the ten seconds take 20, so 21 cover the slowest run.
  await clock.advance(21)
  expect(times()).toEqual([0, 1, 1.001, 3, 10])
  for (const { late } of fired) expect(late).toBeLessThan(0.01 * rate)
})

it('is silent about what a seek passes over, and about its destination', async () => {
  const { clock, media, links, times, start } = await deck(2, 3, 5, 6)
  await start()
  links.beforeSeek()
  media.currentTime = 5
  // Playback reaches 6.5: markers 2 and 3 were jumped over, 5 is the destination, and only 6 is
  // passed by playing.
  await clock.advance(1.5)
  expect(times()).toEqual([6])
  // Nobody announced this one.
  media.currentTime = 1
  // The element's own seeking event has to reveal this jump; playing from 1 to 2.5 then passes 2
  // again.
  await clock.advance(1.5)
  media.currentTime = 4
  await clock.advance(0.5)
  expect(times()).toEqual([6, 2])
})

it('fires once for each pass of a loop', async () => {
  const { clock, media, state, links, fired, start } = await deck(0, 0.2, 1.99, 2)
  state.cueOut = 2
  await start(1)
  for (let pass = 0; pass < 2; pass += 1) {
    await clock.advance(2 - media.currentTime)
    // The turn is announced before rewinding because the watcher compares the current position
    // with the out point to fire what is left of the pass.
    links.loop()
    media.currentTime = 0
    await clock.advance(0.01)
  }
  // Ends the third pass near 0.5, so 0.2 fires in cycle 2 and 1.99 does not.
  await clock.advance(0.5)
  expect(fired.map(({ time, context }) => `${time}/${context.cycle}`)).toEqual([
    '1.99/0',
    '2/0',
    '0/1',
    '0.2/1',
    '1.99/1',
    '2/1',
    '0/2',
    '0.2/2',
  ])
})

it('withdraws what is being prepared when the operator pauses, and repeats nothing afterwards', async () => {
  const { clock, media, links, fired, times, start } = await deck(1, 2)
  await start()
  await clock.advance(1.5)
  expect(fired[0]!.context.isCurrent()).toBe(true)
  links.pause()
  media.pause()
  await clock.advance(1)
  expect(fired[0]!.context.isCurrent()).toBe(false)
  // A pause keeps the pass open, so playing on must not fire marker 1 a second time.
  expect(links.needsBegin()).toBe(false)
  void media.play()
  await clock.advance(1)
  expect(times()).toEqual([1, 2])
})

it('starts nothing while the deck fades out, nor later what was passed meanwhile', async () => {
  const { clock, state, links, times, start } = await deck(1, 2, 3)
  await start()
  await clock.advance(0.5)
  state.blocked = true
  links.refresh()
  // The block lasts from 0.5 to 2.5 and covers markers 1 and 2; the quiet resume counts from where
  // it ends.
  await clock.advance(2)
  state.blocked = false
  links.refresh()
  await clock.advance(1)
  expect(times()).toEqual([3])
})

it('fires the rest up to the out point at a natural end, and keeps those targets wanted', async () => {
  const { clock, media, links, fired, times, start } = await deck(9.999, 10)
  await start(9)
  await clock.advance(0.998)
  // The deck stands about 2 ms before the out point, which counts as reached, so both markers fire
  // here. The finished flag then keeps the pause event from withdrawing them.
  links.finish()
  media.pause()
  media.currentTime = 0
  await clock.advance(1)
  expect(times()).toEqual([9.999, 10])
  expect([links.needsBegin(), fired[1]!.context.isCurrent()]).toEqual([true, true])
  links.cancel()
  expect(fired[1]!.context.isCurrent()).toBe(false)
})

it('fires a marker at an in point that was moved before the start, and nothing for a move during it', async () => {
  const { clock, state, links, times, start } = await deck(2, 3, 4)
  await start()
  links.finish()
  state.cueIn = 2
  // A new pass forgets the old cue range, so the moved in point is no seek and the marker at the
  // start position fires.
  await start(2)
  expect(times()).toEqual([2])
  await clock.advance(1.5)
  state.cueOut = 9
  // Moving the out point within a pass counts as a seek to the current position, about 3.5, so 3
  // is not repeated and 4 still fires.
  links.refresh()
  await clock.advance(1)
  expect(times()).toEqual([2, 3, 4])
})

it('goes on after a trigger that fails', async () => {
  const { clock, errors, times, start, failOnce } = await deck(1, 1.002)
  failOnce()
  await start()
  await clock.advance(2)
  expect(times()).toEqual([1, 1.002])
  // The error goes to the reporter and the next marker, 2 ms later, still fires.
  expect(errors).toEqual([new Error('no 1')])
})

it('leaves nothing behind when disposed', async () => {
  const { clock, media, links, times, start } = await deck(1)
  await start()
  links.dispose()
  // A begin after disposal must not arm a timer again.
  links.begin(0)
  await clock.advance(2)
  media.pause()
  await clock.advance(1)
  expect([times(), clock.waiting]).toEqual([[], 0])
})

it('fires once for each pass of a loop that turns by itself, also when the page has slept through one', async () => {
  const { clock, links, times, start, repeat, sleep } = await deck(0, 0.2, 0.9)
  repeat(1)
  await start()
  await clock.advance(1.6)
  links.refresh()
  expect(times().splice(0)).toEqual([0, 0.2, 0.9, 0, 0.2])
  // Leads from 1.6 to 3.1: the rest of pass 1, the whole of pass 2 and the beginning of pass 3 are
  // due in one step.
  sleep(1.5)
  links.refresh()
  expect(times()).toEqual([0, 0.2, 0.9, 0, 0.2, 0.9, 0, 0.2, 0.9, 0])
})
