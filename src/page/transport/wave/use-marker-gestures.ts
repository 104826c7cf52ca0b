/*
 * Turns presses and menu requests over waveform markers into removals, link drags and a menu for
 * undoing links. A press that isn't a link gesture falls through to removal, and so does a menu
 * request while Ctrl is held; other menu requests open the menu if the marker has a link. Clicks
 * that remove and presses that link are swallowed once they hit a marker, even if a lock then
 * forbids the edit, so that no other gesture starts from them. The hook stores no markers or links
 * itself: changes leave through the callbacks in `edits`.
 */
import { type MouseEvent, type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import type { Stop } from '#shared/scope'
import type { Track, WaveformMarkerLink } from '#shared/show/records'
import { byMark, MARK } from '../../marks'
import type { MarkerLinkTarget } from '../../player/commands/display'
import { t } from '../../text/i18n'
import { beginMarkerLinkDrag, isWaveformMarkerLinkGesture } from '../marker-links/marker-link-drag'
import type { StageInputs } from './gestures/stage'
import type { StageGestures } from './gestures/stage-gestures'
import { hitWaveformMarker, markerTime } from './wave-markers'

/** What may be changed about markers; what is missing may not. */
export interface MarkerEdits {
  onRemove?: ((id: string, seconds: number) => void) | undefined
  onClear?: ((id: string) => void) | undefined
  onLink?: ((id: string, seconds: number, targetId: string) => void) | undefined
  onUnlink?: ((id: string, seconds: number) => void) | undefined
}

interface MarkerGestures {
  frame: RefObject<HTMLElement | null>
  track: Track | null
  inputs: StageInputs
  markers: readonly number[]
  links: readonly WaveformMarkerLink[]
  targets: readonly MarkerLinkTarget[]
  edits: MarkerEdits
  platform: string
  gestures: StageGestures
  /** A notice lies over the waveform. */
  covered: boolean
}

const CONTROLS = `button, input, select, textarea, [role="slider"], ${byMark(MARK.waveformControls)}`
/**
 * Looks upwards from the target, so an icon inside a button counts as the button.
 */
const onControl = (event: { target: EventTarget }) => (event.target as Element).closest(CONTROLS) !== null

/** One click can arrive twice, as a press and as the request for a menu. */
const ONE_CLICK_MS = 500

/** Removing markers, linking them to cards, and undoing the links. Comes before every other gesture. */
export function useMarkerGestures(given: MarkerGestures) {
  const { frame, track, inputs, markers, links, targets, edits, platform, gestures, covered } = given
  const controlHeld = useControlKey()
  // Minus infinity keeps the very first click outside the window of `ONE_CLICK_MS`.
  const removedAt = useRef(Number.NEGATIVE_INFINITY)
  // Ends the drag that is under way; null while there is none.
  const cancelDrag = useRef<Stop>(null)
  const [menu, setMenu] = useState<{ x: number; y: number; time: number } | null>(null)
  const id = track?.id
  const { showLocked } = inputs

  // biome-ignore lint/correctness/useExhaustiveDependencies: another card, a lock or a notice ends both
  useEffect(() => {
    setMenu(null)
    // Reads the ref at cleanup, so it also ends a drag that began after this effect ran.
    return () => cancelDrag.current?.()
  }, [id, showLocked, covered])

  const hit = ({ clientX, clientY }: MouseEvent) => hitWaveformMarker(frame.current!, clientX, clientY)
  const take = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }

  function remove(event: MouseEvent) {
    // Button 2 counts as well, because a click with Ctrl may arrive as the secondary button.
    const removes = (event.ctrlKey || controlHeld.current) && (event.button === 0 || event.button === 2)
    if (!removes || onControl(event)) return
    // Comes before the hit test, so the second arrival can't remove a marker that lay under the
    // first. After a removal at 1000 ms, an event at 1400 is swallowed and one at 1500 counts
    // again.
    if (performance.now() < removedAt.current + ONE_CLICK_MS) return take(event)
    const marker = hit(event)
    if (!marker) return
    take(event)
    gestures.takenByMarker()
    // Set before the edit is allowed or refused, so a click on a locked show also absorbs its
    // second arrival.
    removedAt.current = performance.now()
    const time = markerTime(marker)
    // The time comes from the drawn element; one that is no longer in the list is not reported.
    if (id && !showLocked && markers.includes(time)) edits.onRemove?.(id, time)
  }

  function press(event: PointerEvent) {
    if (!event.isPrimary || !isWaveformMarkerLinkGesture(event, platform)) return remove(event)
    const marker = onControl(event) ? null : hit(event)
    if (!marker) return
    take(event)
    gestures.takenByMarker()
    const time = markerTime(marker)
    const { onLink } = edits
    // The event is already taken here, so a press that can't link still starts nothing else.
    if (!id || showLocked || !onLink || !markers.includes(time)) return
    // One drag at a time: the earlier one ends before its place in the ref is filled again.
    cancelDrag.current?.()
    setMenu(null)
    cancelDrag.current = beginMarkerLinkDrag({
      owner: frame.current!,
      marker,
      event: event.nativeEvent,
      sourceId: id,
      targets,
      label: (title) =>
        title === undefined ? t('拖到同一演出的音乐卡片 · Esc 取消') : `${t('松开关联')} · ${title}`,
      onFinish() {
        cancelDrag.current = null
        gestures.takenByMarker()
      },
      // Card, time and callback are those of the press, even if the component is drawn again
      // during the drag.
      onCommit: (targetId) => onLink(id, time, targetId),
    })
  }

  function contextMenu(event: MouseEvent) {
    if (onControl(event)) return
    // Sends the second arrival of a Ctrl click to the check that swallows it, instead of opening a
    // menu.
    if (event.ctrlKey || controlHeld.current) return remove(event)
    const marker = hit(event)
    const time = marker && markerTime(marker)
    // Compared with null because a marker at 0 seconds is valid. A marker without links leaves the
    // event untouched.
    if (time === null || showLocked || !links.some((link) => link.time === time)) return
    take(event)
    gestures.takenByMarker()
    setMenu({ x: event.clientX, y: event.clientY, time })
  }

  // Worked out on each render, so the menu goes away once its marker's last link is gone, even
  // while `menu` is still set.
  const linked = menu && id ? links.filter(({ time }) => time === menu.time) : []
  const { onUnlink } = edits
  return {
    press,
    contextMenu,
    clear: () => {
      if (id && !showLocked) edits.onClear?.(id)
    },
    /** The links of the marker that was asked about. */
    menu: menu &&
      id !== undefined &&
      linked.length > 0 && {
        anchor: menu,
        entries: linked.map(({ time, targetId }) => ({
          sourceId: id,
          time,
          title: targets.find((target) => target.id === targetId)?.title ?? t('关联音乐'),
        })),
        onClose: () => setMenu(null),
        onUnlink: onUnlink
          ? (sourceId: string, time: number) => {
              onUnlink(sourceId, time)
              setMenu(null)
            }
          : undefined,
      },
  }
}

/** Some systems turn Ctrl with a click into another button and don't report the key. */
function useControlKey(): RefObject<boolean> {
  // A ref, since the handlers only read it at the moment of an event and nothing has to be drawn
  // again.
  const held = useRef(false)
  useEffect(() => {
    const isControl = ({ key, code }: KeyboardEvent) => key === 'Control' || code.startsWith('Control')
    const down = (event: KeyboardEvent) => {
      if (isControl(event)) held.current = true
    }
    const up = (event: KeyboardEvent) => {
      if (isControl(event)) held.current = false
    }
    // The release of the key may go to another window; without this, Ctrl would seem held and
    // plain clicks would remove markers.
    const lost = () => {
      held.current = false
    }
    // Capture lets these see the key before a handler further down can stop it.
    window.addEventListener('keydown', down, true)
    window.addEventListener('keyup', up, true)
    window.addEventListener('blur', lost)
    document.addEventListener('visibilitychange', lost)
    return () => {
      window.removeEventListener('keydown', down, true)
      window.removeEventListener('keyup', up, true)
      window.removeEventListener('blur', lost)
      document.removeEventListener('visibilitychange', lost)
    }
  }, [])
  return held
}
