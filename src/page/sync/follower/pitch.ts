import { type Observable, observable } from '#shared/observable'
import type { Project } from '#shared/show/records'
import { originalOf } from '#shared/sync/scope'
import { patched } from '#shared/values'
import type { Player } from '../../player/player'
import { type SyncPitchEntry, SyncPitchQueue, type SyncPitchStatus } from './pitch-queue'

/** Copies of this computer's music in the pitch of the host. */
export interface PitchCopies {
  readonly status: Observable<SyncPitchStatus>
  /** The show that the host wants, as far as the music for it is there. The rest follows by itself. */
  reconcile(before: Project, wanted: Project): Project
  retry(): void
  clear(): void
}

const IDLE: SyncPitchStatus = { pending: 0, message: '', error: '' }

export function createPitchCopies(player: Player): PitchCopies {
  const { audioChecks, desktop, following, guards, library, ops, pins, scope } = player
  const status = observable(IDLE)

  async function render({ original, semitones, track }: SyncPitchEntry, jobId: string) {
    if (!desktop) throw new Error('请使用最新专业版客户端以准备变调副本')
    const options = { normalize: false as const, targetLufs: -18, pitchSemitones: semitones, jobId }
    const found =
      semitones === 0
        ? { id: original, url: await desktop.ombrixDesktop.getMediaUrl(original) }
        : (await desktop.ombrixProAudio.prepare(original, options)).file
    if (!found.url) throw new Error('本机找不到原始音频，请检查素材文件')
    const playable = await audioChecks.inspectPlayableAudio(found.url, semitones === 0 ? track : null)
    const { mediaId = found.id, src = found.url, duration, waveform } = playable
    return { mediaId, src, duration, waveform }
  }

  const queue = new SyncPitchQueue({
    pins,
    render,
    cancel: (jobId) => void desktop?.ombrixProAudio.cancel(jobId).catch(() => {}),
    status: (next) => status.set(next),
    commit(projectId, patches) {
      const project = library.project(projectId)
      if (!following.led.get() || !project) return
      const byId = new Map(patches.map((one) => [one.id, one]))
      const tracks = project.tracks.map((track) => {
        const change = byId.get(track.id)
        return change && originalOf(track) === change.original
          ? patched(track, change.patch as object)
          : track
      })
      following.apply(() => ops.replaceProject(project, { ...project, tracks }))
    },
  })
  // It would sound in another pitch than everywhere else.
  scope.add(guards.add({ start: ({ id }, _, by) => (by === 'sync' && !queue.ready(id) ? {} : null) }))

  return {
    status,
    reconcile: (before, wanted) => queue.reconcile(before, wanted),
    retry: () => queue.retry(),
    clear: () => queue.clear(),
  }
}
