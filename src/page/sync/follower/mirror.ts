import type { PlayableAudio } from '#shared/media/compatibility'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import type { SyncReceivedContent } from '#shared/sync/content'
import { findSyncMirror, materializeSyncMirror } from '#shared/sync/mirror'
import { type SyncScope, syncScope } from '#shared/sync/scope'
import { losesWriting, writingMark } from '#shared/sync/writing'
import { patched } from '#shared/values'
import { applyChecked } from '../../media/card-checks'
import type { Player } from '../../player/player'
import { keepCopy } from './keep-copy'

const CANCELLED = '演出接收已取消'

export interface Mirrors {
  /** Makes a show of what has arrived, opens it and saves it. `isCurrent` is asked after every wait. */
  make(received: SyncReceivedContent, isCurrent: () => boolean): Promise<SyncScope>
}

/** Keeps the shows of hosts as shows of their own, each in one place for good. */
export function createMirrors(player: Player): Mirrors {
  const { audioChecks, desktop, following, store } = player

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
  async function check({ tracks }: Project, requireCurrent: () => void) {
    const checked = new Map<string, PlayableAudio>()
    for (const track of tracks) {
      const { src } = track
      if (!src || checked.has(src)) continue
      requireCurrent()
      checked.set(src, known(track) ?? (await audioChecks.inspectPlayableAudio(src)))
    }
    requireCurrent()
    return checked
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
      const newId = crypto.randomUUID()
      const find = (projects: readonly Project[]) => findSyncMirror(projects, originId, manifest.sourceId)
      const mirrorOf = (before: Project | undefined) =>
        materializeSyncMirror({ ...manifest, originId }, urls, before, newId)
      const before = find(store.get().projects)
      const checked = await check(mirrorOf(before), requireCurrent)
      const versions = new Map<Project | undefined, Project>()
      const make = (latest: Project | undefined): Project => {
        const made = versions.get(latest)
        if (made) return made
        const mirror = mirrorOf(latest)
        const tracks = mirror.tracks.map((track) => {
          const playable = checked.get(track.src ?? '')
          return playable && isAudioTrack(track)
            ? patched<AudioTrack>(track, applyChecked(track, playable))
            : track
        })
        const next = { ...mirror, tracks, keptWriting: writingMark({ ...mirror, tracks }) }
        if (!syncScope(next)) throw new Error('演出镜像无法准备，请重新接收')
        versions.set(latest, next)
        return next
      }
      if (before && losesWriting(before, make(before))) await keepCopy(player, before)
      const mirror = await following.openShow(find, make, () => {
        if (!isCurrent()) throw new Error('演出版本已更新，正在准备最新内容')
      })
      return syncScope(mirror)!
    },
  }
}
