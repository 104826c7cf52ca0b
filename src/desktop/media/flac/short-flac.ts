import type { AudioDecodeResult } from '../checks/analyser'
import type { FlacFrameProof } from '../store/records'
import { nativeFlacMd5 } from './native-md5'
import { verifyOverstatedFlac, type WalkOptions } from './overstated'
import { type FlacFacts, hasMd5 } from './stream-info'

/** Proves that a FLAC with fewer samples than it declares lacks none, or fails. */
export async function verifyShortFlac(
  path: string,
  declared: FlacFacts,
  decoded: AudioDecodeResult,
  options: WalkOptions & { ffmpegPath: string },
): Promise<FlacFrameProof> {
  // The decode has summed up 16-bit samples, which are those of a 16-bit file only.
  const needsSum = declared.bitsPerSample !== 16 && hasMd5(declared)
  const pcmIntegrity = needsSum
    ? await nativeFlacMd5(path, declared, decoded.frames, options)
    : decoded.pcmIntegrity
  return verifyOverstatedFlac(path, declared, { ...decoded, pcmIntegrity }, options)
}
