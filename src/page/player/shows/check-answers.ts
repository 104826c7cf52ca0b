import type { Stop } from '#shared/scope'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import { isBusy } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { TrackPatch } from '../core/ops'

/** Results of several checks reach the library together. */
const GATHER_MS = 80

export interface CheckAnswer {
  /** The card as it was checked: a card that has another file by now keeps its own state. */
  readonly source: AudioTrack
  patch(latest: AudioTrack): TrackPatch
}

/** Brings to the cards what checks have found. */
export function createCheckAnswers(core: PlayerCore) {
  const { env, store, memory, library, engine, desktop, seeks, scope, ops } = core
  const answers = new Map<string, CheckAnswer>()
  /** Cards that may play before their full check is done, with the address that the browser plays. */
  const playable = new Map<string, string>()
  let gathering: Stop | null = null
  scope.add(() => gathering?.())

  function flushSoon(): void {
    if (answers.size > 0) gathering ??= env.timer(GATHER_MS, flush)
  }
  store.watch((state) => state.playingIds, flushSoon)

  /**
   * A card that sounds or is paused keeps its file: another one would take it out of the operator's hands, as it would a
   * place that was chosen on the silent waveform.
   */
  function mustWait({ source, patch }: CheckAnswer): boolean {
    const track = library.track(source.id)
    if (!playable.has(source.id) || !track || !isAudioTrack(track)) return false
    const { status, src } = patch(track)
    if (status === 'ready' && src === track.src) return false
    if (status === 'ready' && seeks.get(track, ops.desiredOutputBus(track)) !== undefined) return true
    const deck = engine.decks.get(source.id)
    return (deck !== undefined && isBusy(deck)) || memory.pausedPlayback.has(source.id)
  }

  function flush(): void {
    gathering?.()
    gathering = null
    const due = new Map([...answers].filter(([, answer]) => !mustWait(answer)))
    if (due.size === 0) return
    for (const id of due.keys()) answers.delete(id)
    apply(due)
    for (const id of due.keys()) playable.delete(id)
  }

  function apply(due: ReadonlyMap<string, CheckAnswer>): void {
    const { activeProjectId } = store.get()
    ops.patchTracks(due.keys(), (track, project) => {
      const { source, patch } = due.get(track.id)!
      const src = playable.get(track.id) ?? source.src
      if (!isAudioTrack(track) || track.src !== src || track.mediaId !== source.mediaId) return null
      const changes = patch(track)
      // A check that came to no end takes nothing from a card that plays.
      if (playable.has(track.id) && changes.status === 'checking') return null
      const unseen = desktop && project.id !== activeProjectId && !engine.decks.has(track.id)
      return unseen ? { ...changes, waveform: undefined, waveformDetail: undefined } : changes
    })
  }

  return {
    has: (id: string): boolean => answers.has(id),
    /** The card may play, though its full check isn't done. */
    mayPlay: (id: string): boolean => playable.has(id),

    take(answer: CheckAnswer): void {
      if (scope.ended) return
      answers.set(answer.source.id, answer)
      flushSoon()
    },

    /** The browser plays the card at this address, and that is enough for the time being. */
    takeAhead(answer: CheckAnswer, src: string): void {
      apply(new Map([[answer.source.id, answer]]))
      playable.set(answer.source.id, src)
    },

    flush,
  }
}
