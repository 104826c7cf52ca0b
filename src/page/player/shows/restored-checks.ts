import type { Stop } from '#shared/scope'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import { isBusy } from '../../audio/decks/questions'
import { applyChecked, failedCheck } from '../../media/card-checks'
import { firstAnswer } from '../../media/playable-audio'
import { ProjectResourceQueue } from '../../media/project-resource-queue'
import type { PlayerCore } from '../core/core'
import type { RestoreOps, TrackPatch } from '../core/ops'
import { createImportedChecks } from './imported-checks'

export const NOT_CONNECTED = '素材文件未连接，请重新导入'

/** Results of several checks reach the library together. */
const GATHER_MS = 80

export interface CheckAnswer {
  /** The card as it was checked: a card that has another file by now keeps its own state. */
  readonly source: AudioTrack
  patch(latest: AudioTrack): TrackPatch
}

/** The media checks of restored cards: in the background, and at once for a card that should play. */
export function createRestoredChecks(core: PlayerCore) {
  const { env, store, memory, library, engine, desktop, scope, moving, audioChecks, ops } = core
  const sources = new Map<string, AudioTrack>()
  const urgent = new Set<string>()
  const addresses = new Map<string, string>()
  const answers = new Map<string, CheckAnswer>()
  /** Cards that may play before their full check is done, with the address that the browser plays. */
  const playable = new Map<string, string>()
  let queue: ProjectResourceQueue | null = null
  let gathering: Stop | null = null

  async function addressOf(source: AudioTrack): Promise<string | null | undefined> {
    return source.mediaId && desktop ? await desktop.ombrixDesktop.getMediaUrl(source.mediaId) : source.src
  }

  /** Answers false when the desktop side put the check off. */
  async function check(id: string, background: boolean): Promise<boolean> {
    const source = sources.get(id)
    if (!source || scope.ended) return true
    let patch: CheckAnswer['patch']
    try {
      const src = await addressOf(source)
      if (!src || src.startsWith('blob:')) {
        patch = () => ({ src: undefined, status: 'error', error: NOT_CONNECTED })
      } else {
        addresses.set(id, src)
        const inBackground = background && !urgent.has(id)
        const playable = await audioChecks.inspectPlayableAudio(src, source, { background: inBackground })
        patch = (latest) => applyChecked(latest, playable)
      }
    } catch (error) {
      if ((error as { code?: unknown }).code === 'preparation_deferred') return false
      const src = addresses.get(id) ?? source.src
      patch = () => ({ src, ...failedCheck(error) })
    } finally {
      urgent.delete(id)
      addresses.delete(id)
    }
    sources.delete(id)
    take({ source, patch })
    return true
  }

  function take(answer: CheckAnswer): void {
    if (scope.ended) return
    answers.set(answer.source.id, answer)
    flushSoon()
  }

  function flushSoon(): void {
    if (answers.size > 0) gathering ??= env.timer(GATHER_MS, flush)
  }

  function promote(id: string): void {
    urgent.add(id)
    const src = addresses.get(id)
    if (src) audioChecks.promotePlayableAudio(src, sources.get(id))
  }

  /** A card that sounds or is paused keeps its file: another one would take it out of the operator's hands. */
  function mustWait({ source, patch }: CheckAnswer): boolean {
    const track = library.track(source.id)
    if (!playable.has(source.id) || !track || !isAudioTrack(track)) return false
    const { status, src } = patch(track)
    if (status === 'ready' && src === track.src) return false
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

  const rescope = (first: readonly string[] = []) => {
    const tracks = library.activeProject()?.tracks ?? []
    queue?.setScope(
      tracks.map((track) => track.id),
      [...first, ...memory.visibleTrackIds],
    )
  }

  scope.add(moving.subscribe(() => queue?.setPaused(moving.get())))
  scope.add(() => {
    gathering?.()
    queue?.dispose()
  })

  const imported = createImportedChecks(core, take)
  const isWaiting = (id: string) => !playable.has(id) && (queue?.has(id) === true || imported.has(id))

  async function checkFully(id: string): Promise<true> {
    await Promise.all([queue?.ensure([id]), imported.ensure([id])])
    return true
  }

  /** Null when the browser's word isn't enough, and the card has to wait for its full check. */
  async function playsAlready(id: string): Promise<true | null> {
    const source = sources.get(id) ?? imported.source(id)
    const src = source && (await addressOf(source).catch(() => null))
    const found = src ? await audioChecks.askBrowserSoon(src, source) : null
    if (!source || !found) return null
    if (isWaiting(id) && !answers.has(id)) {
      apply(new Map([[id, { source, patch: (latest) => applyChecked(latest, found) }]]))
      playable.set(id, found.src)
    }
    return true
  }

  const restoreOps: RestoreOps = {
    verifyRestoredTracks: imported.verifyRestoredTracks,
    isRestoredResourcePending: (id) => isWaiting(id) || answers.has(id),
    async prepareRestoredTracks(ids) {
      await Promise.all(ids.filter(isWaiting).map((id) => firstAnswer(checkFully(id), playsAlready(id))))
      flush()
      return ids.map((id) => library.track(id)).filter((track): track is Track => track !== undefined)
    },
    setResourceVisibleTrackIds(ids) {
      memory.visibleTrackIds = ids
      rescope()
      ops.wakeWaveformRecovery()
    },
  }

  return {
    ops: restoreOps,
    begin(projects: readonly Project[]): void {
      for (const track of projects.flatMap((project) => project.tracks)) {
        if (isAudioTrack(track) && track.status === 'checking') sources.set(track.id, track)
      }
      queue?.dispose()
      queue = new ProjectResourceQueue(sources.keys(), { check, promote })
      queue.setPaused(moving.get())
    },
    /** From here on the checks go with the open show, and wait while sound plays. */
    follow(): void {
      rescope(store.get().selection.ids)
      store.watch(
        () => library.activeProject()?.tracks,
        () => rescope(),
      )
      store.watch(
        // The desktop side puts them off for both.
        ({ playingIds, showLocked }) => playingIds.length > 0 || showLocked,
        (busy) => {
          if (!busy) queue?.resumeBackground()
        },
      )
      store.watch((state) => state.playingIds, flushSoon)
    },
  }
}
