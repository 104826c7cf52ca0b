import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { SyncAudioCard } from '#shared/sync/config/records'
import type { SyncContentSnapshot, SyncMusicCard } from '#shared/sync/content'
import type { MediaStore } from '../../media/store/media-store'
import { fingerprintOf } from './computer'

const sha256 = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

/** Puts a file into the store, as an import does. */
export async function storeFile(store: MediaStore, bytes: Buffer, sourceName = 'song.mp3'): Promise<string> {
  const id = sha256(bytes)
  const storedName = `${id}.mp3`
  await writeFile(join(store.folder, storedName), bytes)
  const entry = {
    id,
    storedName,
    sourceName,
    mimeType: 'audio/mpeg',
    size: bytes.length,
    lastModified: 1,
    importedAt: new Date().toISOString(),
  }
  await store.queue.run(() => store.commit(new Map([[id, entry]])))
  return id
}

/** The show of these files as its page describes it. Its settings are those that a transfer looks at. */
export function snapshotOf(
  mediaIds: readonly string[],
  name = 'Show',
  sourceId = 'show-1',
): SyncContentSnapshot {
  const sorted = [...mediaIds].sort()
  const tracks = sorted.map(
    (mediaId, at): SyncMusicCard => ({
      key: `card-${at}`,
      mediaId,
      originalMediaId: mediaId,
      duration: 60,
      fileName: 'song.mp3',
      format: 'MP3',
    }),
  )
  const cards = tracks.map((_, order) => ({ kind: 'audio', order, category: 0 }) as SyncAudioCard)
  return {
    version: 1,
    sourceId,
    fingerprint: fingerprintOf(...sorted),
    config: { version: 1, name, sortMode: 'manual', categories: [], tracks: cards },
    tracks,
  }
}
