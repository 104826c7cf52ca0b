import { mediaAddress } from '#shared/media/address'
import type { PlayableAudio } from '#shared/media/compatibility'
import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'
import type { SyncReceivedContent } from '#shared/sync/content'
import { findSyncMirror, materializeSyncMirror } from '#shared/sync/mirror'
import { type SyncScope, syncScope } from '#shared/sync/scope'
import { losesWriting, writingMark } from '#shared/sync/writing'
import { patched } from '#shared/values'
import { applyChecked } from '../../media/card-checks'
import type { Player } from '../../player/player'
import { syncFingerprint } from '../fingerprint'
import { keepCopy } from './keep-copy'

const CANCELLED = '演出接收已取消'
/**
 * The host plays this very file. A copy that seeks better would make the show wait, and begin elsewhere than there;
 * whoever knows something of a file is given none.
 */
const PLAYS_AT_HOST = {}

export interface Mirrors {
  /**
   * Makes a show of what has arrived, saves it and opens it: then `opens` is told. `isCurrent` is asked after every wait.
   */
  make(
    received: SyncReceivedContent,
    isCurrent: () => boolean,
    opens: (mirror: SyncScope) => void,
  ): Promise<void>
}

/** Keeps the shows of hosts as shows of their own, each in one place for good. */
export function createMirrors(player: Player): Mirrors {
  const { audioChecks, following, store } = player

  /**
   * What earlier checks in this very browser have found out, by file. After a restart they count before they are repeated:
   * the desktop half has just compared each byte.
   */
  function knownFiles(): ReadonlyMap<string, Omit<PlayableAudio, 'src'>> {
    const playbackProfile = globalThis.navigator?.userAgent
    const known = new Map<string, Omit<PlayableAudio, 'src'>>()
    for (const card of store.get().projects.flatMap(({ tracks }) => tracks)) {
      const { mediaId, status, error, duration, waveform, waveformDetail, seekIndexPending } = card
      const isProven = playbackProfile && card.playbackProfile === playbackProfile && duration > 0
      if (!mediaId || !isProven || status === 'error' || error) continue
      known.set(mediaId, {
        duration,
        playbackProfile,
        ...(waveform && { waveform: [...waveform] }),
        ...(waveformDetail && { waveformDetail }),
        ...(seekIndexPending !== undefined && { seekIndexPending }),
      })
    }
    return known
  }

  /** Music is checked before anybody fires it; not as work for a quiet moment, which a show may not have. */
  async function check({ tracks }: Project, requireCurrent: () => void) {
    const known = knownFiles()
    const checked = new Map<string, PlayableAudio>()
    for (const { src, mediaId = '' } of tracks) {
      if (!src || checked.has(src)) continue
      requireCurrent()
      const earlier = known.get(mediaId)
      checked.set(
        src,
        earlier ? { ...earlier, src } : await audioChecks.inspectPlayableAudio(src, PLAYS_AT_HOST),
      )
    }
    requireCurrent()
    return checked
  }

  return {
    async make({ manifest, assets, originId }, isCurrent, opens) {
      const requireCurrent = () => {
        if (!isCurrent()) throw new Error(CANCELLED)
      }
      const urls = new Map(assets.map(({ id }) => [id, mediaAddress(id)]))
      const newId = crypto.randomUUID()
      const find = (projects: readonly Project[]) => findSyncMirror(projects, originId, manifest.sourceId)
      const mirrorOf = (before: Project | undefined) =>
        materializeSyncMirror({ ...manifest, originId }, urls, before, newId)
      const before = find(store.get().projects)
      const first = mirrorOf(before)
      const checked = await check(first, requireCurrent)
      const scope = syncScope(first)
      if (!scope) throw new Error('演出镜像无法准备，请重新接收')
      if ((await syncFingerprint(scope)) !== manifest.fingerprint) throw new Error('镜像素材校验不一致')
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
        versions.set(latest, next)
        return next
      }
      if (before && losesWriting(before, make(before))) await keepCopy(player, before)
      await following.openShow(find, make, () => {
        if (!isCurrent()) throw new Error('演出版本已更新，正在准备最新内容')
        // What the host says from now on is about this one.
        opens(scope)
      })
    },
  }
}
