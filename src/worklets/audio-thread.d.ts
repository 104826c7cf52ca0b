/** What a processor finds on the audio thread. */

interface AudioThreadPort {
  onmessage: ((event: { data: unknown }) => void) | null
  postMessage(message: unknown): void
}

declare class AudioWorkletProcessor {
  readonly port: AudioThreadPort
}

declare function registerProcessor(
  name: string,
  processor: new (options: { processorOptions?: Record<string, unknown> }) => AudioWorkletProcessor,
): void

declare const sampleRate: number
declare const currentFrame: number
