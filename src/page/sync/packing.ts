import { MAX_SETTINGS_CHARS } from '#shared/sync/frames'

const FORMAT = 'deflate-raw'
/** More arguments than a call takes would fail. */
const SLICE = 0x8000

/** Cards are much alike, so the settings of a large show shrink to a tenth. */
export async function pack(text: string): Promise<string> {
  const packed = new Blob([text]).stream().pipeThrough(new CompressionStream(FORMAT))
  const bytes = new Uint8Array(await new Response(packed).arrayBuffer())
  let letters = ''
  for (let from = 0; from < bytes.length; from += SLICE) {
    letters += String.fromCharCode(...bytes.subarray(from, from + SLICE))
  }
  return btoa(letters)
}

/** The browser unpacks each piece whole, to a thousand times its size, before anybody can stop it. */
const PIECE_BYTES = 0x1000

function inPieces(bytes: Uint8Array<ArrayBuffer>): ReadableStream<Uint8Array<ArrayBuffer>> {
  let from = 0
  return new ReadableStream({
    pull(stream) {
      if (from >= bytes.length) return stream.close()
      stream.enqueue(bytes.subarray(from, from + PIECE_BYTES))
      from += PIECE_BYTES
    },
  })
}

/** Fails on what was never packed, and on a few bytes that would fill the memory. */
export async function unpack(packed: string): Promise<string> {
  const bytes = Uint8Array.from(atob(packed), (letter) => letter.charCodeAt(0))
  const reader = inPieces(bytes).pipeThrough(new DecompressionStream(FORMAT)).getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    text += decoder.decode(next.value, { stream: true })
    if (text.length <= MAX_SETTINGS_CHARS) continue
    await reader.cancel()
    throw new Error('同步设置超出容量')
  }
  return text + decoder.decode()
}
