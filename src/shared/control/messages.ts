/** A message of a key, pad, fader or knob. */
export interface MidiMessage {
  /** 1 to 16 */
  readonly channel: number
  readonly kind: 'cc' | 'note' | 'pitchbend'
  /** Of the note or controller; 0 for a pitch bend. */
  readonly number: number
  /** 0 to 127; 0 to 16383 for a pitch bend. */
  readonly value: number
  /** The end of a note. */
  readonly released: boolean
}

const isData = (byte: number | undefined): byte is number => byte !== undefined && byte >= 0 && byte <= 127

/** Null for whatever no control sends: clocks, timecode, system messages, pressure. */
export function parseMidiMessage(bytes: ArrayLike<number>): MidiMessage | null {
  const { 0: status, 1: first, 2: second, length } = bytes
  if (length !== 3 || status === undefined || !isData(first) || !isData(second)) return null
  const channel = (status & 0x0f) + 1
  switch (status & 0xf0) {
    case 0x80:
      return { channel, kind: 'note', number: first, value: second, released: true }
    case 0x90:
      return { channel, kind: 'note', number: first, value: second, released: second === 0 }
    case 0xb0:
      return { channel, kind: 'cc', number: first, value: second, released: false }
    case 0xe0:
      return { channel, kind: 'pitchbend', number: 0, value: first + 128 * second, released: false }
    default:
      return null
  }
}
