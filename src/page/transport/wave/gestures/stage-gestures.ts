/*
 * Holds the inputs and the view of the stage waveform and joins seeking, cue grips, zoom and
 * pointer preview around them. The gestures read both through one stage object and write through
 * its change method, which replaces the view at once and asks for a single drawing per frame. Each
 * drawing brings the preview up to date before the subscribers are told. New inputs that alter the
 * ground, an overlay, or window events heard after listen end whatever is held.
 */
import { Scope, type Stop } from '#shared/scope'
import { playbackClock } from '../../../audio/clock'
import { WAVEFORM_AMPLITUDE, WAVEFORM_MARKER, WAVEFORM_ZOOM } from '../../../keyboard/dispatcher'
import { createClicks } from './clicks'
import { createCueGrips } from './cue-grips'
import { createPointerPreview } from './pointer-preview'
import { createSeek } from './seek'
import {
  cardOf,
  freshView,
  isBlocked,
  type Stage,
  type StageHost,
  type StageInputs,
  type StageView,
} from './stage'
import { createZoom } from './zoom'

/** While one of these changes under the hand, the hand no longer means what it meant. */
const GROUNDS = ['bus', 'isPlaying', 'hasTrack', 'showLocked'] as const

/**
 * Of the paused position only its presence counts: going from 10 to 12 s keeps the gesture, going
 * from null to 10 ends it. Cue points and callbacks may change freely.
 */
const sameGround = (a: StageInputs, b: StageInputs) =>
  a.track?.id === b.track?.id &&
  a.track?.src === b.track?.src &&
  a.track?.duration === b.track?.duration &&
  (a.previewSeconds === null) === (b.previewSeconds === null) &&
  GROUNDS.every((name) => a[name] === b[name])

/** Everything that the hand does to the stage waveform. Views draw its state and hand it their events. */
export function createStageGestures(host: StageHost, first: StageInputs) {
  const { env, page } = host
  const listeners = new Set<() => void>()
  let inputs = first
  let view = freshView(first.track?.id ?? null)
  let cancelFrame: Stop | null = null
  let drawing = false

  function draw(): void {
    // Cleared first, so that a change made by a listener can ask for the next frame.
    cancelFrame = null
    drawing = true
    preview.update()
    drawing = false
    // The copy keeps a listener that is added during this round from being called in it.
    for (const listener of [...listeners]) listener()
  }

  const stage: Stage = {
    ...host,
    // A getter, as the view below is, because the gestures keep the stage object and must read the
    // newest state, not the first.
    get inputs() {
      return inputs
    },
    get view() {
      return view
    },
    change(patch: Partial<StageView>) {
      // An equal patch keeps the same view object, yet a frame is still asked for: the preview's
      // refresh passes an empty patch just to be drawn.
      if (Object.entries(patch).some(([name, value]) => view[name as keyof StageView] !== value)) {
        view = { ...view, ...patch }
      }
      // The preview changes the view from within draw, whose listeners are about to see it;
      // another frame for that would repeat without need.
      if (!drawing) cancelFrame ??= env.frame(draw)
    },
    playhead() {
      const { previewSeconds, positionOf } = inputs
      return previewSeconds ?? playbackClock.getTransport(positionOf)
    },
  }

  const overlays = new MutationObserver(() => {
    if (isBlocked(stage)) cancel()
  })
  function watchOverlays(): Stop {
    overlays.observe(page.body, { childList: true, subtree: true })
    return () => overlays.disconnect()
  }

  /** Ends what is held, or only what this pointer holds; nothing held, nothing changes. */
  function cancel(pointerId?: number): void {
    const concerned = [seek, grips].filter(
      ({ held }) => held && (pointerId === undefined || held.pointerId === pointerId),
    )
    // Leaves the click state alone when a pointerup reaches the window after the waveform has
    // already handled its release.
    if (concerned.length === 0) return
    for (const gesture of concerned) gesture.drop()
    clicks.suppress()
    preview.clear()
  }

  function letGo(): void {
    // Forgetting the location keeps a later drawing from bringing the hover back before the
    // pointer moves. The clear below is needed too, since cancel returns early when nothing is
    // held.
    preview.forget()
    cancel()
    preview.clear()
  }

  const clicks = createClicks(env)
  // Passed as a function because seek and grips are created further down and need the preview
  // themselves.
  const preview = createPointerPreview(stage, () => ({ seek, grips }))
  const seekHost = { stage, preview, clicks, cancel, watchOverlays }
  const seek = createSeek(seekHost)
  const grips = createCueGrips(seekHost)
  const busy = () => seek.held !== null || grips.held !== null
  const zoom = createZoom({ stage, preview, busy, letGo })

  function markAtPlayhead(): void {
    const card = cardOf(stage)
    if (!card || inputs.showLocked || busy() || isBlocked(stage)) return
    inputs.onAddMarker?.(card.id, stage.playhead())
  }

  return {
    seek,
    grips,
    zoom,
    cancel,
    letGo,
    view: () => view,
    subscribe(listener: () => void): Stop {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },

    /** What the transport shows now; called after each drawing of the view. */
    receive(next: StageInputs): void {
      const before = inputs
      inputs = next
      if (sameGround(before, next)) return
      letGo()
      const trackId = next.track?.id ?? null
      // The same card with a new source or duration ends the gesture but keeps its zoom.
      if (view.trackId !== trackId) stage.change(freshView(trackId))
    },

    /** A marker took the pointer: nothing else may come of this press. */
    takenByMarker(): void {
      cancel()
      preview.clear()
      clicks.takenByMarker()
    },

    /** Hears the keys, and whatever may end a gesture outside the waveform. */
    listen(): Stop {
      const scope = new Scope()
      const window = page.defaultView!
      const on = (
        name: string,
        run: (event: Event) => void,
        capture = false,
        target: EventTarget = window,
      ) => {
        target.addEventListener(name, run, capture)
        scope.add(() => target.removeEventListener(name, run, capture))
      }
      const released = (event: Event) => cancel((event as PointerEvent).pointerId)
      on('pointerup', released)
      on('pointercancel', released)
      // Heard in the capture phase, so a second pointer ends the gesture before its own press
      // reaches an element.
      on(
        'pointerdown',
        (event) => {
          const { pointerId } = event as PointerEvent
          const held = seek.held ?? grips.held
          if (held && held.pointerId !== pointerId) letGo()
        },
        true,
      )
      on('keydown', (event) => (event as KeyboardEvent).key === 'Escape' && letGo())
      on('blur', letGo)
      on('resize', letGo)
      on('visibilitychange', () => page.hidden && letGo(), false, page)
      on(WAVEFORM_ZOOM, (event) => zoom.step((event as CustomEvent).detail, 'time'))
      on(WAVEFORM_AMPLITUDE, (event) => zoom.step((event as CustomEvent).detail, 'amplitude'))
      on(WAVEFORM_MARKER, markAtPlayhead)
      // Cancelling may ask for a frame, so the frame is stopped after it. The null matters: a
      // leftover stop function would keep change from ever asking for a drawing again.
      scope.add(() => {
        cancel()
        cancelFrame?.()
        cancelFrame = null
      })
      return () => scope.dispose()
    },
  }
}

export type StageGestures = ReturnType<typeof createStageGestures>
