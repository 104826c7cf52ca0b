const CRC8_POLYNOMIAL = 0x07
const CRC16_POLYNOMIAL = 0x8005

/** The check values of single bytes, most significant bit first, `width` bits each. */
function byteTable(polynomial: number, width: number): Uint16Array {
  const top = 1 << (width - 1)
  const mask = 2 * top - 1
  return Uint16Array.from({ length: 256 }, (_, byte) => {
    let crc = byte << (width - 8)
    for (let bit = 0; bit < 8; bit++) crc = (crc & top ? (crc << 1) ^ polynomial : crc << 1) & mask
    return crc
  })
}

const crc8Table = byteTable(CRC8_POLYNOMIAL, 8)

/** Covers the header of a frame. */
export const crc8 = (crc: number, byte: number): number => crc8Table[crc ^ byte] as number

/** Table n holds the check values of bytes that n further bytes follow. */
const [T0, T1, T2, T3, T4, T5, T6, T7] = followedTables()

type Tables = [
  Uint16Array,
  Uint16Array,
  Uint16Array,
  Uint16Array,
  Uint16Array,
  Uint16Array,
  Uint16Array,
  Uint16Array,
]

function followedTables(): Tables {
  const single = byteTable(CRC16_POLYNOMIAL, 16)
  const tables = [single]
  for (let n = 1; n < 8; n++) {
    const before = tables[n - 1] as Uint16Array
    tables.push(before.map((crc) => (crc << 8) ^ (single[crc >> 8] as number)))
  }
  return tables as Tables
}

/** Covers a whole frame; eight bytes at a time, since every byte of the file goes through here. */
export function crc16(crc: number, bytes: Uint8Array, from: number, to: number): number {
  let value = crc
  let at = from
  for (const end = to - 7; at < end; at += 8) {
    value =
      T7[(value >> 8) ^ bytes[at]!]! ^
      T6[(value & 255) ^ bytes[at + 1]!]! ^
      T5[bytes[at + 2]!]! ^
      T4[bytes[at + 3]!]! ^
      T3[bytes[at + 4]!]! ^
      T2[bytes[at + 5]!]! ^
      T1[bytes[at + 6]!]! ^
      T0[bytes[at + 7]!]!
  }
  for (; at < to; at++) value = ((value << 8) & 0xffff) ^ T0[(value >> 8) ^ bytes[at]!]!
  return value
}
