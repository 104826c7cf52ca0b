import { useLayoutEffect, useRef } from 'react'
import type { Stop } from '#shared/scope'
import { getWindowVisible, onWindowVisible } from '../windows/window-visibility'
import { type PlaybackClock, playbackClock } from './clock'

type Draw = (seconds: number) => void

export interface Visibility {
  visible(): boolean
  onVisible(changed: () => void): Stop
}

const mainWindow: Visibility = { visible: getWindowVisible, onVisible: onWindowVisible }

/** Calls `draw` for each new value, and only while the window can be seen. */
function whileVisible(
  visibility: Visibility,
  subscribe: (changed: () => void) => Stop,
  read: () => number,
  draw: Draw,
): Stop {
  let drawn: number | undefined
  let stop: Stop | null = null
  const refresh = () => {
    const value = read()
    if (value === drawn) return
    drawn = value
    draw(value)
  }
  const follow = () => {
    if (visibility.visible() === (stop !== null)) return
    stop?.()
    stop = visibility.visible() ? subscribe(refresh) : null
    if (stop) refresh()
  }
  const stopFollowing = visibility.onVisible(follow)
  follow()
  return () => {
    stopFollowing()
    stop?.()
  }
}

export interface CueView {
  id: string | null | undefined
  /** The view shows progress at all. */
  active: boolean
  /** The card owns the main transport: while it is paused, the view shows the transport's position. */
  primary: boolean
  /** False freezes the view, for instance while it is scrolled away. */
  visualActive?: boolean
}

/** Follows one card's position for a view of a card's size. */
export function followCuePosition(
  { id, active, primary, visualActive = true }: CueView,
  draw: Draw,
  clock: PlaybackClock = playbackClock,
  visibility: Visibility = mainWindow,
): Stop {
  if (!id || !active) {
    draw(0)
    return () => {}
  }
  if (!visualActive) return () => {}
  return whileVisible(
    visibility,
    (changed) => clock.subscribeTrack(id, changed, primary),
    () => clock.getTrack(id) ?? (primary ? clock.getPrimary() : 0),
    draw,
  )
}

/** Follows the transport: the card that is given, or the primary one. `select` cuts to what is shown. */
export function followTransportPosition(
  trackId: string | null | undefined,
  draw: Draw,
  select: (seconds: number) => number = (seconds) => seconds,
  clock: PlaybackClock = playbackClock,
  visibility: Visibility = mainWindow,
): Stop {
  return whileVisible(
    visibility,
    (changed) => (trackId ? clock.subscribeTrack(trackId, changed) : clock.subscribePrimary(changed)),
    () => select(clock.getTransport(trackId)),
    draw,
  )
}

/** Hands each new position of a card to `draw`, which writes it to the page; React draws nothing. */
export function useCuePosition({ id, active, primary, visualActive = true }: CueView, draw: Draw): void {
  const latest = useRef(draw)
  latest.current = draw
  useLayoutEffect(
    () => followCuePosition({ id, active, primary, visualActive }, (seconds) => latest.current(seconds)),
    [id, active, primary, visualActive],
  )
}

/** Hands each new position of the transport to `draw`; `select` must stay the same function. */
export function useTransportPosition(
  trackId: string | null | undefined,
  draw: Draw,
  select?: (seconds: number) => number,
): void {
  const latest = useRef(draw)
  latest.current = draw
  useLayoutEffect(
    () => followTransportPosition(trackId, (seconds) => latest.current(seconds), select),
    [trackId, select],
  )
}
