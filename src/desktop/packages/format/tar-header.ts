import { t } from '../../text/localization'
import { BLOCK_SIZE } from './limits'

/** Where the fields of a header stand, as offset and width. */
const NAME = [0, 100] as const
const MODE = [100, 8] as const
const USER = [108, 8] as const
const GROUP = [116, 8] as const
const SIZE = [124, 12] as const
const TIME = [136, 12] as const
const CHECKSUM = [148, 8] as const
const TYPE = 156
const MAGIC = 257
const PREFIX = [345, 155] as const

type Field = readonly [offset: number, width: number]

const REGULAR_FILE = '0'

function writeOctal(header: Buffer, [offset, width]: Field, value: number): void {
  const digits = value.toString(8).padStart(width - 1, '0')
  if (!Number.isSafeInteger(value) || value < 0 || digits.length > width - 1) {
    throw new Error(t('演出包内部文件数值超过格式上限'))
  }
  header.write(`${digits}\0`, offset, 'latin1')
}

/** The sum of all bytes, those of the sum itself counted as blanks. */
function checksum(header: Buffer): number {
  const [from, width] = CHECKSUM
  let sum = width * 0x20
  for (let at = 0; at < BLOCK_SIZE; at += 1) if (at < from || at >= from + width) sum += header[at]!
  return sum
}

/** The header of a regular file in the plainest form of the format, which every reader knows. */
export function tarHeader(name: string, size: number, time = Date.now()): Buffer {
  if (!/^[\x20-\x7e]{1,100}$/.test(name)) throw new Error(t('演出包内部文件名无效'))
  const header = Buffer.alloc(BLOCK_SIZE)
  header.write(name, NAME[0], 'latin1')
  writeOctal(header, MODE, 0o600)
  writeOctal(header, USER, 0)
  writeOctal(header, GROUP, 0)
  writeOctal(header, SIZE, size)
  writeOctal(header, TIME, Math.floor(time / 1000))
  header.write(REGULAR_FILE, TYPE, 'latin1')
  header.write('ustar\x0000', MAGIC, 'latin1')
  header.write(`${checksum(header).toString(8).padStart(6, '0').slice(-6)}\0 `, CHECKSUM[0], 'latin1')
  return header
}

/** The zero bytes between a file of this size and the next header. */
export const paddingOf = (size: number): number => (BLOCK_SIZE - (size % BLOCK_SIZE)) % BLOCK_SIZE

const readText = (header: Buffer, [offset, width]: Field): string =>
  header
    .toString('utf8', offset, offset + width)
    .split('\0', 1)[0]!
    .trim()

const readOctal = (header: Buffer, field: Field): number =>
  Number.parseInt(readText(header, field).replace(/[^0-7]/g, '') || '0', 8)

export interface TarHeader {
  readonly name: string
  readonly size: number
  readonly isRegularFile: boolean
  /** A part of the path outside of the name, which packages never have. */
  readonly hasPrefix: boolean
}

/** Null when its sum is wrong. */
export function readTarHeader(header: Buffer): TarHeader | null {
  if (readOctal(header, CHECKSUM) !== checksum(header)) return null
  return {
    name: readText(header, NAME),
    size: readOctal(header, SIZE),
    isRegularFile: header[TYPE] === 0 || header[TYPE] === REGULAR_FILE.charCodeAt(0),
    hasPrefix: readText(header, PREFIX) !== '',
  }
}
