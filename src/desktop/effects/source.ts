import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { isMediaId } from '#shared/identifiers'
import { abortable } from '../jobs/cancellation'
import { audioError } from '../jobs/errors'
import { identityText } from '../media/file-identity'
import type { StoredMedia } from '../media/store/records'

/** A stored file that is worked on, as it was when the work began. */
export interface Source {
  media: StoredMedia
  duration: number
  /** Another text once the file has changed. */
  fingerprint: string
}

export interface SourceLookup {
  resolveMedia: (mediaId: string) => StoredMedia | null
  inspectMediaAsset: (mediaId: string) => Promise<{ duration: number }>
}

export async function sourceFor(
  mediaId: unknown,
  { resolveMedia, inspectMediaAsset }: SourceLookup,
  signal: AbortSignal,
): Promise<Source> {
  if (!isMediaId(mediaId)) throw audioError('无效的素材编号')
  const media = resolveMedia(mediaId)
  if (!media || !isAbsolute(media.path)) throw audioError('素材未连接，请重新导入', 'missing_media')
  const status: Stats = await stat(media.path)
  if (!status.isFile()) throw audioError('素材不是普通音频文件')
  // Others may wait for the same check: it goes on when this job is cancelled.
  const { duration } = await abortable(inspectMediaAsset(mediaId), signal)
  if (!(Number.isFinite(duration) && duration > 0)) throw audioError('无法确定音频时长')
  return { media, duration, fingerprint: identityText(status) }
}

export async function requireUnchanged({ media, fingerprint }: Source): Promise<void> {
  if (identityText(await stat(media.path)) !== fingerprint) {
    throw audioError('处理期间原始素材发生变化，请重试', 'source_changed')
  }
}
