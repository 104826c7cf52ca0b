// A thread of its own for the walk through a FLAC, which reads the whole file without a pause.
import { parentPort, workerData } from 'node:worker_threads'
import type { FlacFrameProof } from '../store/records'
import { BrokenFlac } from './broken-flac'
import { type ShortFlac, walkFrames } from './frame-walk'

/** What the thread answers, once: the proof, or whether the recording or only the reading failed. */
export type WalkAnswer = { proof: FlacFrameProof } | { failed: 'recording' | 'reading' }

function answer(flac: ShortFlac): WalkAnswer {
  try {
    return { proof: walkFrames(flac) }
  } catch (error) {
    return { failed: error instanceof BrokenFlac ? 'recording' : 'reading' }
  }
}

parentPort?.postMessage(answer(workerData))
