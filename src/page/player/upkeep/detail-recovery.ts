import { type AudioTrack, isAudioTrack, type Track } from '#shared/show/records'
import { isBusy } from '../../audio/decks/questions'
import { errorCode } from '../../media/audio-errors'
import { applyChecked } from '../../media/card-checks'
import type { PlayerCore } from '../core/core'
import { isQuiet } from './waveform-upkeep'

const EVERY_MS = 1500

type StoredTrack = AudioTrack & { readonly src: string; readonly mediaId: string }

/** In quiet times, the open show's cards get their detailed waveforms and exact seek indexes. */
export function recoverDetails(core: PlayerCore): void {
  const { env, store, memory, library, guards, engine, desktop, audioChecks, seeks, scope, ops } = core
  if (!desktop) return
  /** Files that could not be helped in this run. */
  const givenUp = new Set<string>()
  /** A card list in which nothing was left to do. */
  let complete: readonly Track[] | undefined
  let working = false

  const lacksDetail = (track: Track): track is StoredTrack =>
    isAudioTrack(track) &&
    track.status === 'ready' &&
    !!track.src &&
    !!track.mediaId &&
    (track.seekIndexPending === true || !track.waveformDetail) &&
    !givenUp.has(track.mediaId)

  const sharing = ({ src }: StoredTrack) =>
    library.activeProject()?.tracks.filter((other) => other.src === src) ?? []

  /**
   * The file plays, other computers have been given it, or the operator has a place in it: paused there, or chosen on the
   * silent waveform.
   */
  const inUse = (track: StoredTrack) =>
    guards.files() ||
    sharing(track).some((other) => {
      const deck = engine.decks.get(other.id)
      const chosen = seeks.get(other, ops.desiredOutputBus(other))
      return (deck && isBusy(deck)) || memory.pausedPlayback.has(other.id) || chosen !== undefined
    })

  async function buildSeekIndex(track: StoredTrack, isOpen: () => boolean): Promise<void> {
    const playable = await audioChecks.inspectPlayableAudio(track.src, null, { background: true })
    if (!isOpen() || inUse(track)) return
    const ids = sharing(track).map((other) => other.id)
    ops.patchTracks(ids, (other) =>
      isAudioTrack(other) ? { ...applyChecked(other, playable), seekIndexPending: false } : null,
    )
  }

  async function fetchDetail(track: StoredTrack, isOpen: () => boolean): Promise<void> {
    const waveformDetail = await desktop!.ombrixDesktop.getWaveformDetail(track.mediaId)
    if (!isOpen()) return
    if (!waveformDetail) {
      givenUp.add(track.mediaId)
      return
    }
    const same = library.activeProject()!.tracks.filter((other) => other.mediaId === track.mediaId)
    const ids = same.map((other) => other.id)
    ops.patchTracks(ids, (other) =>
      other.status === 'ready' && !other.waveformDetail ? { waveformDetail } : null,
    )
  }

  async function help(track: StoredTrack): Promise<void> {
    const { activeProjectId } = store.get()
    const isOpen = () => !scope.ended && store.get().activeProjectId === activeProjectId
    working = true
    try {
      if (track.seekIndexPending) await buildSeekIndex(track, isOpen)
      else await fetchDetail(track, isOpen)
    } catch (error) {
      if (errorCode(error) !== 'preparation_deferred') givenUp.add(track.mediaId)
    } finally {
      working = false
    }
  }

  function look(): void {
    stopTimer = env.timer(EVERY_MS, look)
    const tracks = library.activeProject()?.tracks
    if (!tracks || tracks === complete || working || store.get().restore === 'running' || !isQuiet(core))
      return
    const lacking = tracks.filter(lacksDetail)
    const next = lacking.find((track) => !track.seekIndexPending || !inUse(track))
    if (next) void help(next)
    else if (lacking.length === 0) complete = tracks
  }
  let stopTimer = env.timer(EVERY_MS, look)
  scope.add(() => stopTimer())
}
