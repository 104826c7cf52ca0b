import { stat } from 'node:fs/promises'
import { isMediaId } from '#shared/identifiers'
import { isSongEntries, type SongEntries } from '#shared/media/song-entries'
import { readingRanges } from '../../media/checks/positioned-reads'
import { type FileIdentity, fileIdentity, sameFile } from '../../media/file-identity'
import type { MadeFile } from '../made-file'
import type { MediaSource } from '../media'
import { piecesOfCopy } from './copy'
import { enteredFile } from './entered-file'
import { piecesOfSong } from './song'

/** Songs at hand, in both forms. */
const KEPT = 64

interface Known {
  readonly file: FileIdentity
  /** None: the song is served as it is. */
  readonly made: Promise<MadeFile | null>
}

/**
 * MP3 songs in a form in which the browser finds the places at which its decoder may begin. Of the song itself it
 * would begin right at the wanted one, whose frames need earlier ones, and up to 0.2 s would be lost.
 */
export class EnteredFiles {
  readonly #source: Pick<MediaSource, 'resolve'>
  readonly #known = new Map<string, Known>()

  constructor(source: Pick<MediaSource, 'resolve'>) {
    this.#source = source
  }

  async find(mediaId: string, entries: string): Promise<MadeFile | null> {
    if (!isMediaId(mediaId) || !isSongEntries(entries)) return null
    const media = await this.#source.resolve(mediaId)
    const status = media && (await stat(media.path).catch(() => null))
    if (!status) return null
    const key = `${mediaId} ${entries}`
    const known = this.#known.get(key)
    this.#known.delete(key)
    const isSame = known !== undefined && sameFile(known.file, status)
    const made = isSame ? known.made : make(media.path, status.size, entries)
    this.#known.set(key, { file: fileIdentity(status), made })
    for (const oldest of this.#known.keys()) if (this.#known.size > KEPT) this.#known.delete(oldest)
    return made
  }
}

/** What can't be read fails again, and is told, when the song itself is asked for. */
function make(path: string, size: number, entries: SongEntries): Promise<MadeFile | null> {
  const reading = readingRanges(path, size, undefined, async (file) => {
    return (await piecesOfSong(file, entries)) ?? (await piecesOfCopy(file, entries))
  })
  return reading.then((pieces) => pieces && enteredFile(path, size, pieces)).catch(() => null)
}
