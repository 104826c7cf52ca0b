import { closeSync, fstatSync, openSync } from 'node:fs'
import type { FlacFrameProof } from '../store/records'
import { BitReader } from './bit-reader'
import { requireValid } from './broken-flac'
import type { OpenFile } from './file-ranges'
import { type FrameHeader, readFrameHeader } from './frame-header'
import { type FlacFacts, hasMd5, readLayout, type SeekPoint, seekPoints } from './stream-info'
import { skipSubframe } from './subframes'

/** A FLAC that holds fewer samples than it declares. */
export interface ShortFlac {
  path: string
  declared: FlacFacts
  /** What a complete decode gave. */
  decodedFrames: number
}

/**
 * Proves that a FLAC lacks nothing although it declares more: its frames follow each other from the
 * first to the last byte, each whole and in its place, and give what the decoder gave. Throws
 * `BrokenFlac` otherwise. Nothing is searched for and no sample decoded.
 */
export function walkFrames({ path, declared, decodedFrames }: ShortFlac): FlacFrameProof {
  const descriptor = openSync(path, 'r')
  try {
    const status = fstatSync(descriptor)
    requireValid(status.isFile())
    return walk({ descriptor, size: status.size }, declared, decodedFrames)
  } finally {
    closeSync(descriptor)
  }
}

function walk(file: OpenFile, declared: FlacFacts, decodedFrames: number): FlacFrameProof {
  const layout = readLayout(file, declared)
  const points = seekPoints(file, layout)
  let point = points.next().value
  const reader = new BitReader(file, layout.framesAt)
  const passed = { frames: 0, samples: 0 }
  let first: FrameHeader | undefined
  let last: FrameHeader | undefined
  /** The size of the latest block that another one follows. */
  let regularBlock = 0

  while (!reader.ended) {
    const start = reader.position
    reader.beginCheck()
    const frame = readFrameHeader(reader, declared, passed)
    requireValid(frame.blockSize <= layout.maxBlock)
    if (point && isAt(point, passed.samples, start - layout.framesAt, frame)) point = points.next().value
    if (first && last) {
      requireValid(frame.isVariable === first.isVariable && last.blockSize >= layout.minBlock)
      requireValid(
        frame.isVariable || (last.blockSize === first.blockSize && frame.blockSize <= first.blockSize),
      )
      regularBlock = last.blockSize
    }
    for (let channel = 0; channel < declared.channels; channel++) {
      const width = declared.bitsPerSample + (channel === frame.sideChannel ? 1 : 0)
      skipSubframe(reader, frame.blockSize, width)
    }
    reader.endCheck()
    const length = reader.position - start
    requireValid(length >= layout.minFrame && (layout.maxFrame === 0 || length <= layout.maxFrame))
    passed.frames += 1
    passed.samples += frame.blockSize
    requireValid(passed.samples <= decodedFrames)
    first ??= frame
    last = frame
  }

  requireValid(first !== undefined && last !== undefined && !point && passed.samples === decodedFrames)
  const blockSamples = regularBlock || last.blockSize
  const withinOneFrame = declared.frames - passed.samples <= blockSamples
  const endsShort =
    last.blockSize < layout.minBlock || (!first.isVariable && last.blockSize < first.blockSize)
  // Whole frames may be missing at the end, unless something shows that this is the true one.
  requireValid(withinOneFrame || hasMd5(declared) || endsShort)
  return {
    actualFrames: passed.samples,
    declaredFrames: declared.frames,
    blockSamples,
    frameCount: passed.frames,
    withinOneFrame,
  }
}

/** Whether a seek point means this frame; it may not mean a place inside an earlier one. */
function isAt(point: SeekPoint, samples: number, offset: number, { blockSize }: FrameHeader): boolean {
  requireValid(point.sample >= samples)
  if (point.sample > samples) return false
  requireValid(point.offset === offset && point.blockSize === blockSize)
  return true
}
