import { extname, join } from 'node:path'
import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'
import { validMediaEntry } from '../../media/store/entries'
import type { MediaFiles } from '../../media/store/records'
import { t } from '../../text/localization'
import { FreeNames } from './names'

/** One stored file and its place in the new folder. */
export interface MusicRequest {
  readonly mediaId: string
  readonly path: string
}

/** What a folder of these shows holds: their originals by category, and beside them the pitched copies in use. */
export function collectMusicExportRequests(
  projects: readonly Project[],
  files: MediaFiles,
): readonly MusicRequest[] {
  const shows = new FreeNames()
  return projects.flatMap((project) => {
    const folder = projects.length > 1 ? shows.take(project.name) : ''
    return requestsOf(project, files).map((request) => ({ ...request, path: join(folder, request.path) }))
  })
}

type MusicCard = Pick<
  AudioTrack,
  'mediaId' | 'originalMediaId' | 'fileName' | 'title' | 'note' | 'pitchSemitones'
>

/** The operator's own files of these cards, in their order, with names that fit into one folder. */
export const collectOriginals = (cards: readonly MusicCard[], files: MediaFiles): readonly MusicRequest[] =>
  filesOf(cards, files, { pitched: false })

function requestsOf({ categories, tracks }: Project, files: MediaFiles): readonly MusicRequest[] {
  const music = tracks.filter(isAudioTrack)
  const known = new Set(categories.map(({ id }) => id))
  const groups = [
    ...categories.map(({ id, name }) => ({ name, cards: music.filter((card) => card.categoryId === id) })),
    { name: t('未分类'), cards: music.filter((card) => !known.has(card.categoryId)) },
  ]
  const folders = new FreeNames()
  return groups
    .filter(({ cards }) => cards.length > 0)
    .flatMap(({ name, cards }) => {
      const folder = folders.take(name)
      return filesOf(cards, files, { pitched: true }).map((file) => ({
        ...file,
        path: join(folder, file.path),
      }))
    })
}

/** Each file once, however many cards play it. */
function filesOf(
  cards: readonly MusicCard[],
  files: MediaFiles,
  { pitched }: { pitched: boolean },
): readonly MusicRequest[] {
  const names = new FreeNames()
  const written = new Map<string, MusicRequest>()
  const add = (card: MusicCard, mediaId: string | undefined, name: string) => {
    if (!mediaId) throw new Error(t('演出中存在未连接的音乐素材，请重新导入后再导出'))
    if (written.has(mediaId)) return
    const entry = Object.hasOwn(files, mediaId) ? files[mediaId] : undefined
    if (!validMediaEntry(mediaId, entry)) {
      throw new Error(t('音乐“{0}”的本地素材缺失，请重新导入后再导出', [card.note || card.title || name]))
    }
    written.set(mediaId, { mediaId, path: names.take(name, extname(entry.storedName)) })
  }
  for (const card of cards) {
    const { mediaId, originalMediaId = mediaId, pitchSemitones: pitch = 0 } = card
    const name = card.fileName.slice(0, card.fileName.length - extname(card.fileName).length) || card.title
    add(card, originalMediaId, name)
    if (pitched && pitch !== 0 && mediaId !== originalMediaId) add(card, mediaId, pitchedName(name, pitch))
  }
  return [...written.values()]
}

function pitchedName(name: string, semitones: number): string {
  const text =
    semitones === 1
      ? '{0}（升1半音）'
      : semitones === -1
        ? '{0}（降1半音）'
        : semitones > 0
          ? '{0}（升{1}半音）'
          : '{0}（降{1}半音）'
  return t(text, [name, Math.abs(semitones)])
}
