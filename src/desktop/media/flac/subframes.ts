/*
 * Moves the reader over one channel of a frame without decoding a sample. `skipSubframe` reads the
 * type, passes what is stored plainly and leaves the rest to `skipResidual`. Both advance the same
 * reader, so a wrong width or count would misplace whatever is read next.
 */
import type { BitReader } from './bit-reader'
import { requireValid } from './broken-flac'

const CONSTANT = 0
const VERBATIM = 1

/** Passes one channel of a frame, whose samples take `width` bits. */
export function skipSubframe(reader: BitReader, blockSize: number, width: number): void {
  requireValid(reader.bits(1) === 0)
  const type = reader.bits(6)
  const isWasteful = reader.bits(1) === 1
  // With a width of 16 and a unary value of 2, 13 bits remain for each sample.
  const bits = isWasteful ? width - reader.unary() - 1 : width
  requireValid(bits > 0)
  if (type === CONSTANT) {
    reader.skip(bits)
    return
  }
  if (type === VERBATIM) {
    reader.skip(blockSize * bits)
    return
  }
  const isLinear = type >= 32
  requireValid(isLinear || (type >= 8 && type <= 12))
  // Types 8 to 12 give the orders 0 to 4, and types 32 to 63 the orders 1 to 32.
  const order = isLinear ? type - 31 : type - 8
  requireValid(order < blockSize)
  reader.skip(order * bits)
  if (isLinear) {
    const precision = reader.bits(4) + 1
    const shift = reader.bits(5)
    requireValid(precision < 16 && shift < 16)
    reader.skip(order * precision)
  }
  skipResidual(reader, blockSize, order)
}

/** Passes what the predictor missed, in parts that each have their own way of writing numbers. */
function skipResidual(reader: BitReader, blockSize: number, order: number): void {
  const method = reader.bits(2)
  requireValid(method <= 1)
  const parameterBits = 4 + method
  // The highest parameter is an escape: 15 with four bits, 31 with five.
  const escaped = 2 ** parameterBits - 1
  const parts = 2 ** reader.bits(4)
  const partSize = blockSize / parts
  requireValid(Number.isInteger(partSize) && partSize > order)
  for (let part = 0; part < parts; part++) {
    // The first part lacks the samples already passed in full: a block of 4096 in 8 parts at order
    // 2 has 510 numbers there and 512 in the others.
    const count = part === 0 ? partSize - order : partSize
    const parameter = reader.bits(parameterBits)
    // After an escape, five bits give the plain width of the part's numbers, which may be 0.
    if (parameter === escaped) reader.skip(reader.bits(5) * count)
    else reader.skipRice(count, parameter)
  }
}
