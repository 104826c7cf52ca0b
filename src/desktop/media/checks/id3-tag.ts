/** The first bytes of a file that tell how long such a tag is. */
export const ID3_HEAD_BYTES = 10

/** The bytes that an ID3v2 tag takes in front of the audio; 0 when there is none. */
export function id3Length(head: Buffer): number {
  if (head.length < ID3_HEAD_BYTES || head.toString('latin1', 0, 3) !== 'ID3') return 0
  const size = head.subarray(6, 10).reduce((sum, byte) => sum * 128 + (byte & 127), 0)
  const hasFooter = (head.readUInt8(5) & 0x10) !== 0
  return 10 + size + (hasFooter ? 10 : 0)
}
