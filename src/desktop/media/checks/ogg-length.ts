import { type RangeReader, readingRanges } from './positioned-reads'

const MARK = 'OggS'
const HEADER_BYTES = 27
/** The largest page, and the header of the next one. */
const WINDOW_BYTES = 65_307 + HEADER_BYTES + 255
/** The first pages tell the kind of each stream, and little else. */
const FIRST_PAGES_BYTES = 4096
const VORBIS = '\x01vorbis'
/** A recorded radio stream counts on from where the listener joined; no first page holds so much sound. */
const LONGEST_PAGE_SECONDS = 12

interface Page {
  stream: number
  /** Samples from the beginning of the stream to the end of this page; null when no packet ends in it. */
  samples: number | null
  /** Where the page should end. */
  end: number
  body: Buffer
}

interface Sound {
  stream: number
  rate: number
  /** Samples at the beginning that are never heard. */
  skipped: number
}

/**
 * Seconds of the first sound in an Ogg file, by the sample count of its last page; without end when the file
 * breaks off within a page or holds none at its end, as a download that was never finished. Null for other files.
 */
export async function oggSeconds(file: RangeReader): Promise<number | null> {
  const head = await file.read(0, WINDOW_BYTES)
  if (head.toString('latin1', 0, 4) !== MARK) return null
  const first = pagesOf(head, 0)
  const sound = first.map(soundOf).find((found) => found !== null)
  const tailAt = Math.max(0, file.size - WINDOW_BYTES)
  const last = pagesOf(await file.read(tailAt, WINDOW_BYTES), tailAt)
  if ((last.at(-1)?.end ?? Number.POSITIVE_INFINITY) > file.size) return Number.POSITIVE_INFINITY
  if (!sound) return null

  const counts = (pages: Page[]) =>
    pages.flatMap(({ stream, samples }) => (stream === sound.stream && samples ? [samples] : []))
  const total = counts(last).at(-1)
  if (total === undefined) return null
  const begun = counts(first)[0] ?? 0
  const offset = begun > LONGEST_PAGE_SECONDS * sound.rate ? begun : sound.skipped
  return (total - offset) / sound.rate
}

/** Whether an Ogg file holds Vorbis, in which the browser finds no place exactly. */
export async function holdsVorbis(path: string, size: number, signal?: AbortSignal): Promise<boolean> {
  const head = await readingRanges(path, size, signal, (file) => file.read(0, FIRST_PAGES_BYTES))
  return head.toString('latin1', 0, 4) === MARK && head.includes(VORBIS)
}

/** Every page whose header lies in these bytes; `at` is their place in the file. */
function pagesOf(bytes: Buffer, at: number): Page[] {
  const pages: Page[] = []
  for (let from = bytes.indexOf(MARK); from >= 0; from = bytes.indexOf(MARK, from + 4)) {
    const tableAt = from + HEADER_BYTES
    const lengths = bytes.subarray(tableAt, tableAt + (bytes[tableAt - 1] ?? 255))
    const bodyAt = tableAt + (bytes[tableAt - 1] ?? 255)
    const length = lengths.reduce((sum, part) => sum + part, 0)
    if (bodyAt > bytes.length) {
      pages.push({ stream: -1, samples: null, end: at + bodyAt, body: Buffer.alloc(0) })
      break
    }
    const samples = bytes.readBigInt64LE(from + 6)
    pages.push({
      stream: bytes.readUInt32LE(from + 14),
      samples: samples < 0n ? null : Number(samples),
      end: at + bodyAt + length,
      body: bytes.subarray(bodyAt, bodyAt + length),
    })
  }
  return pages
}

function soundOf({ stream, body }: Page): Sound | null {
  if (body.length < 16) return null
  if (body.toString('latin1', 0, 7) === VORBIS) {
    return { stream, rate: body.readUInt32LE(12), skipped: 0 }
  }
  if (body.toString('latin1', 0, 8) === 'OpusHead') {
    return { stream, rate: 48_000, skipped: body.readUInt16LE(10) }
  }
  return null
}
