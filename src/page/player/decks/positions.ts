import type { Stop } from '#shared/scope'
import { cueStart } from '#shared/show/cue-range'
import { recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import type { PlayerCore } from '../core/core'
import { stageWaveClock } from './stage-wave-clock'
import { startVisualPlaybackLoop } from './visual-loop'

/** Views that show less than this never redraw for less. */
const STEPS_PER_SECOND = 20

/** While cards are heard, their positions go to the playback clock; the store never sees them. */
export function publishPositions({ env, store, library, engine, clock, ops, scope }: PlayerCore): void {
  const read = (id: string) => {
    const deck = engine.decks.get(id)
    return deck && !deck.disposed && !deck.audio.paused && library.track(id) ? deck.position : undefined
  }

  /** A paused card of the monitor output keeps its place in the transport, as the primary card does. */
  function pausedMonitor(): Record<string, number> {
    const session = ops.readPlaybackSession(store.get().transportMonitorId)
    return session && !session.sounding ? { [session.track.id]: session.position } : {}
  }

  function paint(): void {
    const { playingIds, playingId } = store.get()
    const positions = pausedMonitor()
    let primary: number | undefined
    for (const id of playingIds) {
      const seconds = read(id)
      if (seconds === undefined) continue
      const position = seconds || cueStart(library.track(id)!)
      positions[id] = Math.round(position * STEPS_PER_SECOND) / STEPS_PER_SECOND
      if (id === playingId) primary = forBoards ? position : positions[id]
    }
    clock.publish(positions, primary)
  }

  /** A board around the stage is seen, whatever becomes of this window. */
  let forBoards = false
  let stop: Stop | null = null
  const follow = (playing: boolean) => {
    stop?.()
    stop = null
    if (!playing) return clock.setTracks(pausedMonitor())
    const uninstall = stageWaveClock.installReader(read)
    const stopLoop = startVisualPlaybackLoop(env, {
      paint,
      monitor: forBoards,
      smooth: {
        paint: () => stageWaveClock.paint(read),
        active: stageWaveClock.hasSubscribers,
        subscribe: stageWaveClock.subscribeDemand,
      },
      onError: (error) =>
        recordPlaybackDiagnostic(
          'visual.position-error',
          { errorName: error instanceof Error ? error.name : 'Error', source: 'playback-display' },
          true,
        ),
    })
    stop = () => {
      stopLoop()
      uninstall()
    }
  }
  const playing = ({ playingIds } = store.get()) => playingIds.length > 0
  store.watch(playing, follow)
  scope.add(
    clock.fromAfar.subscribe(() => {
      if (clock.fromAfar.get() > 0 === forBoards) return
      forBoards = !forBoards
      if (playing()) follow(true)
    }),
  )
  scope.add(() => stop?.())
}
