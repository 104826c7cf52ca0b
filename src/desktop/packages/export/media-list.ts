import { stat } from 'node:fs/promises'
import { extname, isAbsolute, join } from 'node:path'
import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'
import { isRecord } from '#shared/values'
import { validMediaEntry } from '../../media/store/entries'
import type { MediaEntry } from '../../media/store/records'
import { t } from '../../text/localization'
import { referencedMedia } from '../format/check-manifest'
import type { ShowExportMedia } from '../format/make-manifest'
import type { ReportStep } from '../format/step-progress'

/** What an export needs to know of each stored file. */
export type MediaSnapshot = Readonly<Record<string, Pick<MediaEntry, 'id' | 'storedName' | 'sourceName'>>>

/** Finds the stored file of everything that the shows play, each once; fails in words for the first that is missing. */
export async function collectProjectMedia(
  projects: readonly Project[],
  mediaRoot: string,
  entries: MediaSnapshot,
  onProgress: ReportStep = () => {},
): Promise<readonly ShowExportMedia[]> {
  if (!isAbsolute(mediaRoot) || !isRecord(entries)) throw new Error(t('演出素材目录无效'))
  const cards = projects.flatMap(({ tracks }) => tracks.filter(isAudioTrack))
  const players = new Map<string, AudioTrack>()
  for (const card of cards) {
    if (card.mediaId && !players.has(card.mediaId)) players.set(card.mediaId, card)
  }
  const ids = referencedMedia(projects)
  const total = ids.size
  const media: ShowExportMedia[] = []
  onProgress({ phase: 'preparing', done: 0, total })
  for (const mediaId of ids) {
    const entry: unknown = Object.hasOwn(entries, mediaId) ? entries[mediaId] : undefined
    const card = players.get(mediaId)
    if (!validMediaEntry(mediaId, entry)) {
      const label = card?.note || card?.title || card?.fileName || mediaId
      throw new Error(t('音乐“{0}”的本地素材缺失，请重新导入后再导出', [label]))
    }
    const { storedName, sourceName } = entry
    const path = join(mediaRoot, storedName)
    const status = await stat(path).catch(() => null)
    if (!status?.isFile()) throw new Error(t('音乐素材“{0}”无法读取', [sourceName || mediaId]))
    const extension = extname(storedName).toLowerCase()
    const name = sourceName || card?.fileName || storedName
    media.push({
      mediaId,
      // The name tells the type on import.
      fileName: extname(name).toLowerCase() === extension ? name : name + extension,
      extension,
      size: status.size,
      path,
    })
    onProgress({ phase: 'preparing', done: media.length, total })
  }
  if (cards.some(({ mediaId }) => !mediaId)) {
    throw new Error(t('演出中存在未连接的音乐素材，请重新导入后再导出'))
  }
  return media
}
