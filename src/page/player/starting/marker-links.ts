import { cueEnd, cueStart } from '#shared/show/cue-range'
import { isAudioTrack, type WaveformMarkerLink } from '#shared/show/records'
import { trackForDeck } from '../../audio/decks/gain'
import { attachMarkerLinkPlayback, type MarkerTriggerContext } from '../../audio/marker-watcher'
import type { PlayerCore } from '../core/core'
import type { MarkerOps } from '../core/ops'

/** A marker of a sounding card starts another card on top of whatever sounds. */
export function createMarkerLinks(core: PlayerCore): MarkerOps {
  const { env, store, library, guards, engine, ops } = core

  function trigger(sourceId: string, link: WaveformMarkerLink, context: MarkerTriggerContext) {
    const requested = library.track(link.targetId)
    if (!requested || !isAudioTrack(requested)) return
    const bus = ops.desiredOutputBus(requested)
    const restoring = ops.isRestoredResourcePending(requested.id)

    /** A check may replace the file by a copy of it, and nothing else may have changed. */
    const sameFile = (src: string | undefined, ids: readonly (string | undefined)[]) =>
      src === requested.src || (restoring && !!requested.mediaId && ids.includes(requested.mediaId))

    const allowed = () => {
      const project = library.projectOf(sourceId)
      const source = library.track(sourceId)
      const target = project?.tracks.find((track) => track.id === link.targetId)
      const linked = source?.waveformMarkerLinks?.some(
        (one) => one.time === link.time && one.targetId === link.targetId,
      )
      return (
        context.isCurrent() &&
        !guards.commands() &&
        linked === true &&
        !!target &&
        target.id !== sourceId &&
        isAudioTrack(target) &&
        sameFile(target.src, [target.mediaId, target.originalMediaId]) &&
        ops.desiredOutputBus(target) === bus
      )
    }
    if (!allowed()) return
    // A card that is fading away from an earlier start is over: it begins anew and isn't taken for sounding.
    const stopping = engine.decks.get(requested.id)?.stopRequest
    if (stopping?.mode === 'rewind') stopping.finish()
    return ops.playCue(requested, { kind: 'marker', startAllowed: allowed })
  }

  const markerOps: MarkerOps = {
    ensureMarkerPlayback(id, deck) {
      if (deck.markerPlayback || !library.track(id)?.waveformMarkerLinks?.length) return
      deck.markerPlayback = attachMarkerLinkPlayback(deck.audio, {
        timer: env.timer,
        position: () => deck.position,
        pass: () => deck.pass,
        getState() {
          const latest = library.track(id)
          const track = latest && trackForDeck(deck, ops.scheduledTrack(latest))
          return {
            links: track?.waveformMarkerLinks,
            cueIn: track ? cueStart(track) : 0,
            cueOut: track ? cueEnd(track) : 0,
            enabled: deck.playRequested && !deck.pending && !deck.waiting,
            blocked:
              !track ||
              deck.disposed ||
              engine.decks.get(id) !== deck ||
              guards.commands() ||
              deck.isFadingOut ||
              !!deck.stopRequest,
          }
        },
        onTrigger: (link, context) => trigger(id, link, context),
      })
    },
  }

  // New links, moved cue points and changed targets count at once.
  store.repair((before) => {
    if (store.get().projects === before.projects) return
    for (const [id, deck] of engine.decks) {
      markerOps.ensureMarkerPlayback(id, deck)
      deck.markerPlayback?.refresh()
    }
  })
  return markerOps
}
