import type { MediaFiles } from './records'

const PIECE_LENGTH = 64 * 1024

/**
 * The index as text, in pieces. It can have 20 MB, and the same event loop feeds the music that is
 * playing: while a piece is written the loop gets its turn.
 */
export async function* serialiseIndex(files: MediaFiles): AsyncGenerator<string> {
  let piece = '{"version":1,"files":{'
  let separator = ''
  for (const [id, entry] of Object.entries(files)) {
    piece += `${separator}${JSON.stringify(id)}:${JSON.stringify(entry)}`
    separator = ','
    if (piece.length < PIECE_LENGTH) continue
    yield piece
    piece = ''
  }
  yield `${piece}}}`
}
