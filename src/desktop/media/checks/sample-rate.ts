import { stat } from 'node:fs/promises'
import { audioInputArgs } from '../../jobs/audio-input'
import type { AudioPreparationQueue } from '../../jobs/preparation-queue'
import { startAudioProcess } from '../../jobs/tool-process'
import { declaredAudioData } from './container-facts'
import { firstMpegFrame } from './mpeg-frames'
import { WavStream } from './wav-stream'

export interface SampleRateTools {
  ffmpegPath: string
  slot: AudioPreparationQueue
  /** While sound plays nothing is decoded just to show a number. */
  isPlaying: () => boolean
}

/** The sample rate of a stored file: out of its header, or else out of the first moment of a decode. */
export async function inspectSampleRate(path: string, tools: SampleRateTools): Promise<number> {
  const { size } = await stat(path)
  const declared = (await declaredAudioData(path, size)) ?? (await firstMpegFrame(path, size))
  return (
    declared?.sampleRate ??
    tools.slot.enqueue(() => decodeHead(path, tools.ffmpegPath), {
      priority: () => 0,
      shouldDefer: tools.isPlaying,
    })
  )
}

async function decodeHead(path: string, ffmpegPath: string): Promise<number> {
  const stream = new WavStream(
    () => true,
    () => {},
  )
  const { promise } = startAudioProcess({
    ffmpegPath,
    args: [
      ...'-hide_banner -nostdin -loglevel error -threads 1'.split(' '),
      ...audioInputArgs(path),
      ...'-map 0:a:0 -vn -sn -dn -t 0.1 -map_metadata -1 -c:a pcm_s16le -f wav pipe:1'.split(' '),
    ],
    timeoutMs: 20_000,
    onStdout: (chunk) => stream.push(chunk),
  })
  await promise
  if (!stream.format) throw new Error('No sample rate')
  return stream.format.sampleRate
}
