// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { playbackClock } from '../../../audio/clock'
import { WAVEFORM_MARKER, WAVEFORM_ZOOM } from '../../../keyboard/dispatcher'
import { testCard } from '../../../testing/card'
import { ManualClock } from '../../../testing/clock'
import type { Press } from './seek'
import type { StageInputs } from './stage'
import { createStageGestures, type StageGestures } from './stage-gestures'

/** A card of 100 s, heard from 10 s to 90 s, on a waveform of 1000 pixels. */
const card = testCard('card', { duration: 100, cueIn: 10, cueOut: 90 })
/**
 * With 100 s on 1000 pixels, a pixel of the whole view is 0.1 s, so x 300 reads as 30 s.
 */
const WIDTH = 1000

let clock: ManualClock
let frame: HTMLElement
let grip: HTMLElement
let gestures: StageGestures
let inputs: StageInputs
/** The card as the Player has it, which the view shows a frame later. */
let latest: typeof card
/**
 * Every callback leaves a line of text here, so one comparison checks the calls, their values and
 * their order.
 */
let told: string[]
let stop: () => void

/**
 * Serves two signatures and drops the card's id: a cue call with 'in' and 10.3 becomes "cue in
 * 10.3", a marker call with 30 becomes "marker 30". Only the three-argument form is rounded.
 */
const tell = (what: string) => (_: string, at: number | string, seconds?: number) =>
  void told.push(`${what} ${seconds === undefined ? at : `${at} ${Number(seconds.toFixed(3))}`}`)

beforeEach(() => {
  told = []
  clock = new ManualClock()
  document.body.innerHTML = '<div class="stage-wave-shell"><i></i></div>'
  frame = document.querySelector('div')!
  grip = document.querySelector('i')!
  for (const element of [frame, grip]) {
    // jsdom lays nothing out and would report an empty box, in which no pointer could count as
    // inside.
    element.getBoundingClientRect = () => new DOMRect(0, 0, WIDTH, 80)
    element.setPointerCapture = () => {}
    element.releasePointerCapture = () => {}
    // Answers false, so that drop skips the release of a capture that was never taken.
    element.hasPointerCapture = () => false
  }
  inputs = {
    track: card,
    previewSeconds: null,
    bus: 'main',
    positionOf: null,
    isPlaying: false,
    hasTrack: true,
    cueStart: 10,
    cueEnd: 90,
    showLocked: false,
    // Writes the ratio as a percentage with up to three decimals; on a card of 100 s that is also
    // the time in seconds.
    onSeek: (ratio) => told.push(`seek ${Math.round(ratio * 1e5) / 1e3}`),
    onCueRange: tell('cue'),
    onAddMarker: tell('marker'),
  }
  // Puts the playhead at 50 s, which is pixel 500 of the whole view.
  playbackClock.publish({}, 50)
  const env = {
    now: clock.now,
    timer: clock.timer,
    // A frame is a 16 ms timer on the manual clock, so nothing is drawn until a test advances it;
    // 0.1 s is enough for a pending drawing.
    frame: (run: (now: number) => void) => clock.timer(16, () => run(clock.now())),
  }
  latest = card
  gestures = createStageGestures(
    { env, page: document, platform: 'linux', latestTrack: () => latest },
    inputs,
  )
  stop = gestures.listen()
})
afterEach(() => stop())
// Runs while the module loads, before beforeEach builds its first box. The right and bottom edges
// are worked out here because isInside compares against them.
vi.stubGlobal(
  'DOMRect',
  class {
    right: number
    bottom: number
    constructor(
      readonly left: number,
      readonly top: number,
      readonly width: number,
      readonly height: number,
    ) {
      this.right = left + width
      this.bottom = top + height
    }
  },
)

/**
 * A primary mouse pointer with the left button down, halfway down the 80 pixel box unless a test
 * gives another height.
 */
const pointer = (x: number, more: Partial<Press> = {}, y = 40): Press => ({
  pointerId: 1,
  pointerType: 'mouse',
  isPrimary: true,
  button: 0,
  buttons: 1,
  clientX: x,
  clientY: y,
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  currentTarget: frame,
  preventDefault() {},
  stopPropagation() {},
  ...more,
})
/**
 * No time passes between press and release, so the hold can never count.
 */
const click = (x: number, more?: Partial<Press>) => {
  gestures.seek.press(pointer(x, more))
  gestures.seek.release(pointer(x, more))
}
/**
 * The handlers are called directly and no browser derives a double click from them, so the event
 * is sent by hand after the second release.
 */
const doubleClick = async (x: number) => {
  click(x)
  await clock.advance(0.1)
  click(x)
  gestures.seek.doubleClick(pointer(x))
}
/** Presses, waits until the hold counts, moves and lets go. */
async function hold(from: number, to: number, more?: Partial<Press>) {
  // The press stays plain; the modifiers in more reach only the moves and the release. The first
  // move comes before the hold counts, the second after 0.4 s, which is past the 350 ms.
  gestures.seek.press(pointer(from))
  gestures.seek.move(pointer((from + to) / 2, more))
  await clock.advance(0.4)
  gestures.seek.move(pointer(to, more))
  gestures.seek.release(pointer(to, more))
}

describe('seeking', () => {
  it('takes more than a click', async () => {
    click(300)
    await clock.advance(1)
    expect(told).toEqual([])
    await doubleClick(300)
    expect(told).toEqual(['seek 30'])
  })

  it('lands where the hand lets go, inside of what is heard', async () => {
    // The first hold ends at 70 s. The second ends at pixel 20, which is 2 s and is raised to the
    // cue in at 10 s.
    await hold(200, 700)
    await clock.advance(1)
    await hold(200, 20)
    expect(told).toEqual(['seek 70', 'seek 10'])
  })

  it('moves a playhead that was taken hold of with the pointer, not to it', async () => {
    // Pixel 508 is within reach of the playhead at 500. A hundred pixels add 10 s to its 50,
    // giving 60; a jump to the pointer would give 60.8.
    await hold(508, 608)
    await clock.advance(1)
    // 280 pixels would be 28 s at the normal rate; with Ctrl held they add only 2.
    await hold(508, 788, { ctrlKey: true })
    expect(told).toEqual(['seek 60', 'seek 52'])
  })

  it('does nothing after a short drag, or outside the waveform', async () => {
    gestures.seek.press(pointer(500))
    gestures.seek.move(pointer(600))
    gestures.seek.release(pointer(600))
    // The short drag has suppressed the clicks, so this double click must not seek either.
    gestures.seek.doubleClick(pointer(600))
    await clock.advance(1)
    gestures.seek.press(pointer(300))
    await clock.advance(0.4)
    // A height of 200 lies below the box, so the move cancels; the release back inside finds
    // nothing held.
    gestures.seek.move(pointer(300, {}, 200))
    gestures.seek.release(pointer(300))
    expect(told).toEqual([])
  })

  it.each([
    [
      'a dialog opens',
      () => document.body.append(Object.assign(document.createElement('div'), { role: 'dialog' })),
    ],
    ['playback starts', () => gestures.receive({ ...inputs, isPlaying: true })],
    ['the window loses the focus', () => window.dispatchEvent(new Event('blur'))],
    [
      'another finger comes',
      () => window.dispatchEvent(Object.assign(new Event('pointerdown'), { pointerId: 2 })),
    ],
  ])('is given up when %s', async (_, happen) => {
    gestures.seek.press(pointer(300))
    await clock.advance(0.4)
    expect(gestures.view().seeking).toBe(true)
    happen()
    // The mutation observer reports only after the running code has finished, so the dialog case
    // needs this wait.
    await clock.advance(0.1)
    expect(gestures.view().seeking).toBe(false)
    gestures.seek.release(pointer(300))
    expect(told).toEqual([])
  })

  it('looks at the rest of the page only while something is held', async () => {
    click(300)
    const asked = vi.spyOn(document, 'querySelector')
    // The click has been dropped and its observer disconnected, so a change of the page triggers
    // no search for overlays.
    document.body.append('card')
    await clock.advance(0.1)
    expect(asked).not.toHaveBeenCalled()
    asked.mockRestore()
  })

  it('tells the tail of a hold from a double click', async () => {
    await hold(200, 700)
    // This click follows the hold at once and is still suppressed, so the double click after it
    // adds no second seek.
    click(700)
    gestures.seek.doubleClick(pointer(700))
    expect(told).toEqual(['seek 70'])
    click(300)
    click(300)
    gestures.seek.doubleClick(pointer(300))
    expect(told).toEqual(['seek 70', 'seek 30'])
  })

  it('answers to two taps at one place', async () => {
    const touch = { pointerType: 'touch' }
    click(300, touch)
    // 13 pixels from the first tap is too far for a pair. The next tap is 7 pixels from this one,
    // pairs with it and seeks to its own place, 32 s.
    click(313, touch)
    expect(told).toEqual([])
    click(320, touch)
    expect(told).toEqual(['seek 32'])
  })
})

describe('the grips', () => {
  const drag = (...places: number[]) => {
    const on = (x: number, more?: Partial<Press>) => pointer(x, { currentTarget: grip, ...more })
    gestures.grips.press('in', on(places[0]!))
    for (const x of places.slice(1)) gestures.grips.move(on(x))
    gestures.grips.end({ ...on(places.at(-1)!), type: 'pointerup' })
  }

  it('follow the hand from three pixels on, and come back from a limit at once', () => {
    // Two pixels tell nothing. Below, three pixels give 10.3 s, pixel 2000 stops at 89, one second
    // before the cue out, and ten pixels back give 88 at once.
    drag(100, 102)
    expect(told).toEqual([])
    drag(100, 103, 2000, 1990)
    expect(told).toEqual(['cue in 10.3', 'cue in 89', 'cue in 88'])
  })

  it('step with the keys', () => {
    // The callback here does not change the card, so each key counts from the same cue out of 90
    // s: plain steps are 0.1, Shift 1 and Ctrl 0.01. Home stops one second after the cue in.
    const press = (key: string, more = {}) =>
      gestures.grips.key('out', new KeyboardEvent('keydown', { key, ...more }))
    press('ArrowRight')
    press('ArrowUp', { shiftKey: true })
    press('ArrowLeft', { ctrlKey: true })
    press('Home')
    press('End')
    press('a')
    expect(told).toEqual(['cue out 90.1', 'cue out 91', 'cue out 89.99', 'cue out 11', 'cue out 100'])
  })

  it('take every key, however late the waveform is drawn', () => {
    const onCueRange = (_: string, __: string, cueIn: number) => {
      latest = { ...latest, cueIn }
    }
    gestures.receive({ ...inputs, onCueRange })
    // No frame passes between the keys and the inputs still say 10 s. Steps counted from the
    // inputs would each end at 10.1; counted from the latest card they add up to 10.3.
    for (let step = 0; step < 3; step += 1)
      gestures.grips.key('in', new KeyboardEvent('keydown', { key: 'ArrowRight' }))
    expect(latest.cueIn).toBeCloseTo(10.3)
  })

  it('stand still while the show is locked', () => {
    gestures.receive({ ...inputs, showLocked: true })
    drag(100, 300)
    expect(told).toEqual([])
  })
})

describe('a zoomed waveform', () => {
  const zoomIn = () => window.dispatchEvent(new CustomEvent(WAVEFORM_ZOOM, { detail: 1 }))

  it('shows the time at which a seek lands', async () => {
    // A hover without a press places the pointer at 25 s, around which the zoom then works.
    gestures.seek.move(pointer(250, { buttons: 0 }))
    for (let step = 0; step < 5; step += 1) zoomIn()
    await clock.advance(0.1)
    gestures.seek.move(pointer(400, { buttons: 0 }))
    await clock.advance(0.1)
    const shown = gestures.view().lens!.seconds
    await doubleClick(400)
    expect(told).toEqual([`seek ${Math.round(shown * 1e3) / 1e3}`])
    // Pixel 400 showed 40 s in the whole view. Zoomed in around 25 s, it must show something
    // nearer to 25 but still later.
    expect(shown).toBeGreaterThan(25)
    expect(shown).toBeLessThan(40)
  })

  it('is drawn once in a frame, and begins whole with every card', async () => {
    let drawings = 0
    gestures.subscribe(() => {
      drawings += 1
    })
    // Eight changes before the clock moves must share a single drawing.
    for (let step = 0; step < 8; step += 1) zoomIn()
    await clock.advance(0.1)
    expect([drawings, gestures.view().viewport.end < 1]).toEqual([1, true])
    // Leaving the card and coming back without a frame between is enough to lose the zoom.
    gestures.receive({ ...inputs, track: testCard('other', { duration: 100 }) })
    gestures.receive(inputs)
    expect(gestures.view().viewport).toEqual({ start: 0, end: 1 })
  })

  it('leaves the plain wheel to the page, and takes Shift and Ctrl', () => {
    const wheel = (more: object) => {
      const event = new WheelEvent('wheel', {
        deltaY: -100,
        clientX: 500,
        clientY: 40,
        cancelable: true,
        ...more,
      })
      gestures.zoom.wheel(event, frame)
      return event.defaultPrevented
    }
    expect([
      wheel({}),
      wheel({ shiftKey: true, ctrlKey: true }),
      wheel({ shiftKey: true }),
      wheel({ ctrlKey: true }),
    ]).toEqual([false, false, true, true])
    // The Shift wheel narrowed the view to about 0.67 of the card and the Ctrl wheel raised the
    // scale to about 1.49; the two refused events changed neither.
    const { viewport, verticalScale } = gestures.view()
    expect(viewport.end - viewport.start).toBeCloseTo(Math.exp(-0.4))
    expect(verticalScale).toBeCloseTo(Math.exp(0.4))
  })
})

it('sets markers at the pointer and at the playhead, and never seeks with them', async () => {
  const alt = { altKey: true }
  // Alt with a click is the marker gesture on the platform given above. Pixel 300 sets 30 s, and
  // the key event uses the playhead's 50 s.
  click(300, alt)
  gestures.seek.doubleClick(pointer(300))
  window.dispatchEvent(new CustomEvent(WAVEFORM_MARKER))
  expect(told).toEqual(['marker 30', 'marker 50'])
  gestures.receive({ ...inputs, showLocked: true })
  await clock.advance(1)
  click(300, alt)
  window.dispatchEvent(new CustomEvent(WAVEFORM_MARKER))
  expect(told).toHaveLength(2)
})
