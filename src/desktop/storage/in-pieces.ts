const PIECE_LENGTH = 64 * 1024

/**
 * A long JSON text, in pieces: what stands around its records, and the text of each. The event loop that writes it
 * also feeds the music that is playing, and gets its turn between two pieces.
 */
export async function* inPieces(
  start: string,
  records: Iterable<string>,
  end: string,
): AsyncGenerator<string> {
  let piece = start
  let separator = ''
  for (const record of records) {
    piece += separator + record
    separator = ','
    if (piece.length < PIECE_LENGTH) continue
    yield piece
    piece = ''
  }
  yield piece + end
}
