/*
 * Decides whether a decode that found fewer samples than declared still got the whole recording.
 * Cheap comparisons of the declared and decoded facts come first, and a thread that walks the
 * frames is started only if they hold. The thread's answer is either a proof, which is returned,
 * or the kind of failure, which becomes an error: `invalid_audio` blames the recording,
 * `preparation_unavailable` leaves it unjudged.
 */
import { Worker } from 'node:worker_threads'
import { abortError, throwIfAborted } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import type { AudioDecodeResult } from '../checks/analyser'
import type { FlacFrameProof } from '../store/records'
import type { ShortFlac } from './frame-walk'
import { type FlacFacts, hasMd5 } from './stream-info'
import type { WalkAnswer } from './worker'

export const incompleteFlac = () => audioError('FLAC 音频数据不完整，请重新获取原文件', 'invalid_audio')

export interface WalkOptions {
  /** The built worker. */
  flacWorker: string
  signal?: AbortSignal
}

/**
 * Tells a FLAC that merely declares too many samples from one whose end is lost, after a decode that
 * found fewer than declared and no fault. Fails when anything is missing.
 */
export async function verifyOverstatedFlac(
  path: string,
  declared: FlacFacts,
  decoded: AudioDecodeResult,
  options: WalkOptions,
): Promise<FlacFrameProof> {
  throwIfAborted(options.signal)
  if (!mayBeOverstated(declared, decoded)) throw incompleteFlac()
  const answer = await walkInWorker({ path, declared, decodedFrames: decoded.frames }, options)
  if ('proof' in answer) return answer.proof
  if (answer.failed === 'recording') throw incompleteFlac()
  throw audioError('暂时无法读取 FLAC 素材，请重试', 'preparation_unavailable')
}

/**
 * One mismatch is enough to refuse. The duration is compared exactly, so it must come from the
 * same division: 44_100 frames at 44_100 Hz give 1. A declared count of 0, which means unknown,
 * fails too, as it cannot exceed the decoded one.
 */
function mayBeOverstated(declared: FlacFacts, decoded: AudioDecodeResult): boolean {
  const { frames, sampleRate, channels } = decoded
  return (
    frames > 0 &&
    declared.frames > frames &&
    decoded.duration === frames / declared.sampleRate &&
    sampleRate === declared.sampleRate &&
    channels === declared.channels &&
    !decoded.needsPreparation &&
    decoded.decodeErrorRate === 0 &&
    (!hasMd5(declared) || hasAllSamples(declared, decoded))
  )
}

/** Whether the samples that were decoded are all that the encoder was given. */
function hasAllSamples(declared: FlacFacts, { frames, pcmIntegrity }: AudioDecodeResult): boolean {
  // The sum must cover exactly the decoded frames in the declared format; a missing one counts as
  // a mismatch.
  const { bitsPerSample, channels, sampleRate, md5 } = declared
  return (
    pcmIntegrity !== undefined &&
    pcmIntegrity.bitsPerSample === bitsPerSample &&
    pcmIntegrity.channels === channels &&
    pcmIntegrity.sampleRate === sampleRate &&
    pcmIntegrity.frames === frames &&
    pcmIntegrity.md5 === md5
  )
}

/** Settles only when the thread has ended. */
function walkInWorker(flac: ShortFlac, { flacWorker, signal }: WalkOptions): Promise<WalkAnswer> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(flacWorker, { workerData: flac })
    // Termination settles nothing by itself: the exit handler does. A rejection of `terminate` is
    // swallowed so that it does not surface as an unhandled one.
    const terminate = () => void worker.terminate().catch(() => {})
    let answer: WalkAnswer | undefined
    let failure: unknown
    worker.once('message', (message: WalkAnswer) => {
      answer = message
    })
    // An error is kept as the cause for the exit that follows. Without this listener the event
    // would be thrown in the main thread.
    worker.once('error', (error) => {
      failure = error
    })
    worker.once('exit', (code) => {
      signal?.removeEventListener('abort', terminate)
      // Cancellation comes before an answer that has already arrived. An answer counts only with
      // exit code 0, so a thread that fails after posting one is not believed.
      if (signal?.aborted) reject(abortError(signal))
      else if (answer && code === 0) resolve(answer)
      else reject(audioError('暂时无法完成 FLAC 帧检查，请重试', 'preparation_unavailable', failure))
    })
    signal?.addEventListener('abort', terminate, { once: true })
    // A signal that was aborted before the listener was added fires no event, so its state is
    // looked at once more.
    if (signal?.aborted) terminate()
  })
}
