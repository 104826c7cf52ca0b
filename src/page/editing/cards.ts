import { clampCuePoint } from '#shared/show/markers/markers'
import { isAudioTrack, type Track } from '#shared/show/records'
import type { PlayerCore } from '../player/core/core'
import { MANUAL_END } from '../player/core/cue-range'
import { patchProjects } from '../player/shows/library-edits'
import type { EditingOps } from './ops'

/** What the cards themselves hold: colours and texts, their points, and whether the show stops after them. */
export function createCardEdits({
  store,
  memory,
  library,
  guards,
  engine,
  clock,
  seeks,
  ops,
}: PlayerCore): Pick<EditingOps, 'updateTracksById' | 'changeStopAfterPlaying' | 'updateStageCueRange'> {
  const refused = () => store.get().showLocked || guards.commands()

  /** A playhead that the in point has overtaken goes along; what plays behind it goes on. */
  function followInPoint(id: string, position: number): void {
    const deck = engine.decks.get(id)
    if (deck && !deck.audio.paused && deck.audio.currentTime >= position) return
    if (deck) {
      deck.markerPlayback?.beforeSeek()
      deck.audio.currentTime = position
    }
    seeks.delete(id)
    memory.resumePositions.set(id, position)
    const paused = memory.pausedPlayback.get(id)
    if (paused) memory.pausedPlayback.set(id, { ...paused, position })
    if (store.get().playingId === id) ops.turnPrimary(id, position)
    else if (deck?.outputBus === 'monitor') clock.setTrack(id, position)
  }

  /** An out point that is put onto the playhead ends the card by hand: no standby room follows. */
  function noteEndByHand(track: Track, out: number): void {
    const deck = engine.decks.get(track.id)
    if (deck && deck.audio.currentTime >= out - MANUAL_END) memory.manualEnds.set(track.id, deck.generation)
  }

  return {
    updateTracksById(ids, patch) {
      if (!refused()) store.set({ projects: patchProjects(store.get().projects, ids, () => patch) })
    },

    changeStopAfterPlaying(ids, on) {
      if (refused()) return
      const { stopAfterPlayingIds: marked } = store.get()
      const changed = new Set(
        ids.filter((id) => {
          const track = library.track(id)
          return track && isAudioTrack(track) && marked.includes(id) !== on
        }),
      )
      if (changed.size === 0) return
      store.set({
        stopAfterPlayingIds: on ? [...marked, ...changed] : marked.filter((id) => !changed.has(id)),
      })
    },

    updateStageCueRange(id, side, seconds) {
      const track = library.track(id)
      if (!track || refused() || !(track.duration > 0)) return
      const point = clampCuePoint(track, side, seconds)
      store.batch(() => {
        if (side === 'out') {
          noteEndByHand(track, point)
          ops.patchTrack(id, { cueOut: point })
        } else {
          ops.patchTrack(id, { cueIn: point })
          followInPoint(id, point)
        }
      })
    },
  }
}
