/** The same FLAC declaring more samples than it holds. */
export function overstated(bytes: Buffer, by = 50_000): Buffer {
  const copy = Buffer.from(bytes)
  copy.writeUInt32BE(bytes.readUInt32BE(22) + by, 22)
  return copy
}

/** The same file with an ID3 tag in front, as some programs write it. */
export function behindTag(bytes: Buffer): Buffer {
  const tag = Buffer.alloc(10 + 3 * 128)
  tag.write('ID3\x03')
  tag.writeUInt8(3, 8)
  return Buffer.concat([tag, bytes])
}
