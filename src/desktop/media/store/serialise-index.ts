import { inPieces } from '../../storage/in-pieces'
import type { MediaFiles } from './records'

function* entriesOf(files: MediaFiles): Generator<string> {
  for (const [id, entry] of Object.entries(files)) yield `${JSON.stringify(id)}:${JSON.stringify(entry)}`
}

/** The index as text. It can have 20 MB. */
export const serialiseIndex = (files: MediaFiles): AsyncIterable<string> =>
  inPieces('{"version":1,"files":{', entriesOf(files), '}}')
