import { isPlayable } from '#shared/show/order/standby'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import { applyChecked, failedCheck } from '../../media/card-checks'
import { firstAnswer } from '../../media/playable-audio'
import { ProjectResourceQueue } from '../../media/project-resource-queue'
import type { PlayerCore } from '../core/core'
import type { RestoreOps } from '../core/ops'
import { type CheckAnswer, createCheckAnswers } from './check-answers'
import { createImportedChecks } from './imported-checks'

export const NOT_CONNECTED = '素材文件未连接，请重新导入'

/** The media checks of restored cards: in the background, and at once for a card that should play. */
export function createRestoredChecks(core: PlayerCore) {
  const { store, memory, library, guards, desktop, scope, moving, audioChecks, ops } = core
  const answers = createCheckAnswers(core)
  const looked = new WeakSet<Project>()
  const taken = new Set<string>()
  const sources = new Map<string, AudioTrack>()
  const urgent = new Set<string>()
  const addresses = new Map<string, string>()
  /** Cards whose check waits for the music to end. */
  const putOff = new Set<string>()
  let asking = false
  const queue = new ProjectResourceQueue([], { check, promote })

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
      if (!src) {
        patch = () => ({ src: undefined, status: 'error', error: NOT_CONNECTED })
      } else {
        addresses.set(id, src)
        const inBackground = background && !urgent.has(id)
        const playable = await audioChecks.inspectPlayableAudio(src, source, { background: inBackground })
        patch = (latest) => applyChecked(latest, playable)
      }
    } catch (error) {
      if ((error as { code?: unknown }).code === 'preparation_deferred') {
        putOff.add(id)
        void askForVisible()
        return false
      }
      const src = addresses.get(id) ?? source.src
      patch = () => ({ src, ...failedCheck(error) })
    } finally {
      urgent.delete(id)
      addresses.delete(id)
    }
    sources.delete(id)
    answers.take({ source, patch })
    return true
  }

  function promote(id: string): void {
    urgent.add(id)
    const src = addresses.get(id)
    if (src) audioChecks.promotePlayableAudio(src, sources.get(id))
  }

  /**
   * Each card once: those of the start, and later copies of unchecked ones and what a cancelled import has left. What is
   * being brought in is checked there.
   */
  function takeUnchecked(projects: readonly Project[]): void {
    if (guards.busy()) return
    const changed = projects.filter((project) => !looked.has(project))
    for (const project of changed) looked.add(project)
    for (const track of changed.flatMap(({ tracks }) => tracks)) {
      const { id, status } = track
      if (!isAudioTrack(track) || status !== 'checking' || taken.has(id) || imported.has(id)) continue
      taken.add(id)
      sources.set(id, track)
      queue.add(id)
    }
  }

  const rescope = (first: readonly string[] = []) => {
    takeUnchecked(store.get().projects)
    const tracks = library.activeProject()?.tracks ?? []
    queue.setScope(
      tracks.map((track) => track.id),
      [...first, ...memory.visibleTrackIds],
    )
  }

  scope.add(moving.subscribe(() => queue.setPaused(moving.get())))
  scope.add(() => queue.dispose())

  const imported = createImportedChecks(core, answers.take)
  const isWaiting = (id: string) => !answers.mayPlay(id) && (queue.has(id) || imported.has(id))

  async function checkFully(id: string): Promise<true> {
    await Promise.all([queue.ensure([id]), imported.ensure([id])])
    return true
  }

  /** Null when the browser's word isn't enough, and the card has to wait for its full check. */
  async function playsAlready(id: string): Promise<true | null> {
    const source = sources.get(id) ?? imported.source(id)
    const src = source && (await addressOf(source).catch(() => null))
    const found = src ? await audioChecks.askBrowserSoon(src, source) : null
    if (!source || !found) return null
    if (isWaiting(id) && !answers.has(id)) {
      answers.takeAhead({ source, patch: (latest) => applyChecked(latest, found) }, found.src)
    }
    return true
  }

  /** Nothing on screen shall look unready for a whole song: the browser's word is enough until it ends. */
  async function askForVisible(): Promise<void> {
    if (asking) return
    asking = true
    const next = () => memory.visibleTrackIds.find((id) => putOff.has(id))
    for (let id = next(); id !== undefined && !scope.ended; id = next()) {
      putOff.delete(id)
      await playsAlready(id)
    }
    asking = false
  }

  // What is found of a card that sounds waits for its silence: nobody else has to wait for that.
  const isPending = (id: string) => isWaiting(id) || (answers.has(id) && !answers.mayPlay(id))

  const restoreOps: RestoreOps = {
    verifyRestoredTracks: imported.verifyRestoredTracks,
    isRestoredResourcePending: isPending,
    canPlay: (track) => isPlayable(track) || isPending(track.id),
    async prepareRestoredTracks(ids) {
      await Promise.all(ids.filter(isWaiting).map((id) => firstAnswer(checkFully(id), playsAlready(id))))
      answers.flush()
      return ids.map((id) => library.track(id)).filter((track): track is Track => track !== undefined)
    },
    setResourceVisibleTrackIds(ids) {
      memory.visibleTrackIds = ids
      rescope()
      void askForVisible()
      ops.wakeWaveformRecovery()
    },
  }

  return {
    ops: restoreOps,
    begin(projects: readonly Project[]): void {
      queue.setPaused(moving.get())
      takeUnchecked(projects)
    },
    /** From here on the checks go with the open show, and wait while sound plays. */
    follow(): void {
      rescope(store.get().selection.ids)
      for (const change of [
        () => store.get().projects,
        () => store.get().activeProjectId,
        () => guards.busy(),
      ]) {
        store.watch<unknown>(change, () => rescope())
      }
      store.watch(
        // The desktop side puts them off for both.
        ({ playingIds, showLocked }) => playingIds.length > 0 || showLocked,
        (busy) => {
          if (busy) return
          putOff.clear()
          queue.resumeBackground()
        },
      )
    },
  }
}
