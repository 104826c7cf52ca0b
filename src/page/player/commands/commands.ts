import { cueEnd, cueStart } from '#shared/show/cue-range'
import { sequentialInCategory } from '#shared/show/order/sequences'
import { isAudioTrack, type Track } from '#shared/show/records'
import { clamp } from '#shared/values'
import { cancelRamp, silenceDeck } from '../../audio/decks/envelope'
import { isBusy, sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { CommandOps } from '../core/ops'
import { commitPosition, seekSounding } from '../decks/moved-positions'
import { playTogether } from '../hands/play-together'
import { firstOfSequence } from './selection'

const NOTHING_SELECTED = '请先单击选择一首音乐'

/** The everyday commands of the transport: play, pause, go on, seek. */
export function createCommands(core: PlayerCore): CommandOps {
  const { env, store, memory, library, guards, moments, engine, seeks, derived, ops } = core
  const others = playTogether(core)

  /** Withdraws what waits to start, and decks that were opened for it; true when there was something. */
  function cancelStarts(): boolean {
    const checking = ops.withdrawStarts()
    const opening = [...engine.decks]
      .filter(([id, deck]) => deck.pending && deck.audio.paused && !memory.pausedPlayback.has(id))
      .map(([id]) => id)
    if (opening.length > 0) ops.stopSelectedDecks(opening, 'pause', 0)
    return checking || opening.length > 0
  }

  /** On whatever output it sounds: the card may belong to another one by now. */
  function isHeard(id: string | null): boolean {
    const deck = id === null ? undefined : engine.decks.get(id)
    return deck !== undefined && sounds(deck) && !deck.stopRequest
  }

  /** The card that a pause or resume means: the one that the transport shows, if it is playing or paused. */
  function cardToToggle(): Track | undefined {
    const { transportMonitorId, playingId, selection } = store.get()
    const candidates = [
      transportMonitorId ?? playingId ?? derived.transport().positionOf,
      selection.primaryId,
      ...engine.decks.keys(),
      ...memory.pausedPlayback.keys(),
    ]
    return library.track(candidates.find((id) => isHeard(id) || ops.readPlaybackSession(id)))
  }

  return {
    playSelectionCommand() {
      others.giveSelectionBack()
      const { selected } = derived.readSelection()
      // Notes can be opened even while nothing may be played.
      if (selected && !isAudioTrack(selected)) return moments.tell('textCard', selected)
      if (guards.commands()) return
      const { ids } = store.get().selection
      const { playingId } = store.get()
      const meant = ids.length > 0 ? ids : playingId ? [playingId] : []
      if (others.hasStarted(meant)) return
      const active = meant.filter((id) => {
        const deck = engine.decks.get(id)
        return deck && isBusy(deck)
      })
      if (env.preferences.get().postFadeOut && active.length > 0) ops.stopSelectedDecks(active, 'rewind')
      else ops.restartSelection()
    },

    restartSelection() {
      const { selected, tracks } = derived.readSelection()
      const { activeProjectId, activeCategoryId, selection } = store.get()
      const scope = selected
        ? ops.captureNavigationScope(selected)
        : { projectId: activeProjectId, categoryId: activeCategoryId }
      const project = library.project(scope.projectId)
      if (project && sequentialInCategory(project, scope.categoryId)) {
        const first = firstOfSequence(core, project, scope.categoryId)
        const focus = memory.transportFocusRevision
        const mayFocus = () =>
          store.get().selection === selection && memory.transportFocusRevision === focus && !guards.commands()
        if (first) void ops.playCue(first, { scope, mayFocus })
        else ops.notify(NOTHING_SELECTED)
        return
      }
      if (tracks.some(isAudioTrack) && tracks.length > 1) void ops.playTrackGroup()
      else ops.playSelected()
    },

    playSelected() {
      const target = derived.readSelection().selected ?? library.track(store.get().playingId)
      if (!target) ops.notify(NOTHING_SELECTED)
      else if (isAudioTrack(target)) void ops.playCue(target)
      else moments.tell('textCard', target)
    },

    toggleCurrentPlayback() {
      if (others.hasToggled()) return
      others.giveSelectionBack()
      const track = cardToToggle()
      const { selected } = derived.readSelection()
      const meant = track ?? selected
      const cards = meant ? [{ id: meant.id, bus: ops.desiredOutputBus(meant) }] : []
      moments.tell('command', { kind: 'toggle', by: 'operator', cards })
      const withdrew = cancelStarts()
      if (!track) {
        if (withdrew) return
        if (selected && isAudioTrack(selected)) void ops.playCue(selected)
        else ops.notify(NOTHING_SELECTED)
        return
      }
      const { id } = track
      ops.followSelectedPlayback([id], id)
      const deck = engine.decks.get(id)
      const pausing = deck?.stopRequest?.mode === 'pause'
      if (deck && (deck.pending || (sounds(deck) && !pausing))) {
        ops.stopSelectedDecks([id], 'pause')
        return
      }
      const position = ops.readPlaybackSession(id)?.position ?? 0
      memory.resumePositions.set(id, Math.max(cueStart(track), position))
      void ops.playCue(track, { kind: 'resume' })
    },

    seekTo(ratio, source = 'display', by = 'operator') {
      if (!Number.isFinite(ratio)) return
      const view = derived.transport()
      const track = source === 'main' ? library.track(store.get().playingId) : view.track
      if (!track?.src || !(track.duration > 0)) return
      const { id } = track
      const deck = engine.decks.get(id)
      if (deck && (deck.pending || deck.stopRequest || deck.isFadingOut)) return
      const bus = source === 'main' ? 'main' : view.bus
      const position = ratio * track.duration
      moments.tell('command', { kind: 'seek', by, cards: [{ id, bus }], position })
      const target = clamp(clamp(ratio, 0, 1) * track.duration, cueStart(track), cueEnd(track))
      if (source === 'display' && view.stoppedPreview) {
        seeks.set(track, bus, target)
        ops.transportChanged()
        moments.tell('moved', { id, bus, position: target, by })
        return
      }
      if (deck && sounds(deck)) {
        if (deck.playRequested) seekSounding(core, track, deck, target, by)
        return
      }
      if (deck) {
        deck.markerPlayback?.beforeSeek()
        cancelRamp(deck)
        silenceDeck(deck)
        deck.pause()
        deck.moveTo(target)
      }
      seeks.set(track, bus, target)
      commitPosition(core, track, bus, target, by)
    },
  }
}
