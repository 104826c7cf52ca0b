import type { PlayableAudio } from '#shared/media/compatibility'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import type { SyncReceivedContent } from '#shared/sync/content'
import { findSyncMirror, materializeSyncMirror } from '#shared/sync/mirror'
import { type SyncScope, syncScope } from '#shared/sync/scope'
import { patched } from '#shared/values'
import { applyChecked } from '../../media/card-checks'
import type { Player } from '../../player/player'

const CANCELLED = '演出接收已取消'

export interface Mirrors {
  /** Makes a show of what has arrived, opens it and saves it. `isCurrent` is asked after every wait. */
  make(received: SyncReceivedContent, isCurrent: () => boolean): Promise<SyncScope>
}

/** Keeps the shows of hosts as shows of their own, each in one place for good. */
export function createMirrors({ audioChecks, desktop, following, store }: Player): Mirrors {
  /** What an earlier check in this very browser has found out about the file. */
  function known({ src, mediaId }: Track): PlayableAudio | undefined {
    const profile = globalThis.navigator?.userAgent
    const cards = store.get().projects.flatMap((project) => project.tracks)
    const proven = cards.find(
      (card): card is AudioTrack =>
        card.src === src &&
        card.mediaId === mediaId &&
        card.status === 'ready' &&
        !!profile &&
        card.playbackProfile === profile,
    )
    if (!proven) return undefined
    const { duration, waveform, waveformDetail, seekIndexPending } = proven
    return {
      src: proven.src!,
      duration,
      playbackProfile: profile!,
      ...(waveform && { waveform: [...waveform] }),
      ...(waveformDetail && { waveformDetail }),
      ...(seekIndexPending !== undefined && { seekIndexPending }),
    }
  }

  /** Music is checked before anybody fires it; not as work for a quiet moment, which a show may not have. */
  async function withCheckedMusic(mirror: Project, requireCurrent: () => void): Promise<Project> {
    const checked = new Map<string, PlayableAudio>()
    for (const track of mirror.tracks) {
      const { src } = track
      if (!src || checked.has(src)) continue
      requireCurrent()
      checked.set(src, known(track) ?? (await audioChecks.inspectPlayableAudio(src)))
    }
    requireCurrent()
    const tracks = mirror.tracks.map((track) => {
      const playable = checked.get(track.src ?? '')
      return playable && isAudioTrack(track)
        ? patched<AudioTrack>(track, applyChecked(track, playable))
        : track
    })
    return { ...mirror, tracks }
  }

  return {
    async make({ manifest, assets, originId }, isCurrent) {
      const requireCurrent = () => {
        if (!isCurrent()) throw new Error(CANCELLED)
      }
      const urls = new Map<string, string>()
      for (const { id } of assets) {
        requireCurrent()
        const url = await desktop!.ombrixDesktop.getMediaUrl(id)
        if (!url) throw new Error('接收的音乐文件不可用，请重新接收')
        urls.set(id, url)
      }
      requireCurrent()
      const own = { ...manifest, originId }
      const find = () => findSyncMirror(store.get().projects, originId, manifest.sourceId)
      const mirror = await withCheckedMusic(
        materializeSyncMirror(own, urls, find(), crypto.randomUUID()),
        requireCurrent,
      )
      const scope = syncScope(mirror)
      if (!scope) throw new Error('演出镜像无法准备，请重新接收')
      await following.openShow(mirror, () => {
        if (!isCurrent()) throw new Error('演出版本已更新，正在准备最新内容')
      })
      return scope
    },
  }
}
