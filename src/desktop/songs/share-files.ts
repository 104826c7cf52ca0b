/*
 * Turns chosen cards into the files that a session shares. The number of cards is checked first,
 * then each original is looked up in the store, proven to lie there and measured. One that fails
 * rejects the whole choice, so nothing is shared in part.
 */
import { realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { SharedCard } from '#shared/songs/records'
import type { MediaStore } from '../media/store/media-store'
import { collectOriginals } from '../packages/music-folder/plan'
import type { SharedSongFile } from './session'
import { isSongCount, WRONG_COUNT } from './song-transfer'

/** The operator's own files of these cards, each proven to lie in the store. */
export async function selectedSongFiles(
  store: Pick<MediaStore, 'files' | 'folder' | 'resolve'>,
  cards: readonly SharedCard[],
): Promise<SharedSongFile[]> {
  if (!Array.isArray(cards) || !isSongCount(cards.length)) throw new Error(WRONG_COUNT)
  const originals = collectOriginals(cards, store.files)
  const folder = await realpath(store.folder)
  return Promise.all(
    originals.map(async ({ mediaId, path: name }) => {
      const stored = store.resolve(mediaId)
      const path = stored && (await realpath(stored.path).catch(() => null))
      if (!path) throw new Error('找不到选中音乐的原文件')
      // Both sides are built from real paths, so a symbolic link in the place of the stored file
      // shows up as a difference.
      if (path !== join(folder, stored.storedName)) throw new Error('音乐素材位置已变更')
      const status = await stat(path)
      if (!status.isFile() || status.size === 0) throw new Error('音乐文件为空或无法读取')
      return { mediaId, name, path, size: status.size }
    }),
  )
}
