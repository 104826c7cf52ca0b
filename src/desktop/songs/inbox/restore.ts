import { lstat, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { validName } from '#shared/songs/names'
import type { SongInboxItem } from '#shared/songs/records'
import { cleanupAudioJobTemps, OWNER_MARKER } from '../../jobs/work-folders'
import { isMissing } from '../../storage/files'

/** The song on its way, and the sound of a video before it has its name. */
export const PARTIAL = '.partial'
/** A video and whatever its sound is taken out with. */
export const PROCESSING = '.processing'

const ITEM_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/** Each song lies in a folder of its own, which has its identifier as its name. */
export const isItemId = (value: unknown): value is string => typeof value === 'string' && ITEM_ID.test(value)

/** Lists what an earlier run has left, and clears away what never became a song. */
export async function restoreInbox(
  root: string,
  types: ReadonlySet<string>,
): Promise<Map<string, SongInboxItem>> {
  const entries = await readdir(root, { withFileTypes: true }).catch((error) => {
    if (isMissing(error)) return []
    throw error
  })
  const items = new Map<string, SongInboxItem>()
  for (const entry of entries) {
    if (!entry.isDirectory() || !isItemId(entry.name)) continue
    const item = await restoreItem(root, entry.name, types)
    if (item) items.set(item.id, item)
  }
  return items
}

async function restoreItem(
  root: string,
  id: string,
  types: ReadonlySet<string>,
): Promise<SongInboxItem | null> {
  const folder = join(root, id)
  const content = await readdir(folder, { withFileTypes: true })
  const song = content.find((entry) => entry.isFile() && validName(entry.name, types))
  if (song) {
    const { size, mtimeMs } = await lstat(join(folder, song.name))
    return { id, name: song.name, size, receivedAt: Math.trunc(mtimeMs) }
  }
  const isLeftOver = content.every((entry) =>
    entry.name === PROCESSING ? entry.isDirectory() : entry.name === PARTIAL && entry.isFile(),
  )
  // Otherwise somebody has put something there, and gets it back some day.
  if (isLeftOver && !(await isStillWritten(join(folder, PROCESSING)))) {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
  return null
}

/** A tool that was killed late may still write into it: then it waits for a later start. */
async function isStillWritten(processing: string): Promise<boolean> {
  const isMarked = await lstat(join(processing, OWNER_MARKER)).then(
    () => true,
    (error) => !isMissing(error),
  )
  return isMarked || (await cleanupAudioJobTemps(processing)).protected > 0
}
