import type { ProControlConfig } from '#shared/control/config'
import type { Scope } from '#shared/scope'
import { LTC_INPUT, type LtcInputOptions, type LtcInputReport } from '#shared/timecode/worklets'
import { attempt } from '../../audio/graph'
import { loadWorklet } from '../../audio/worklets'
import type { AudioHost, PageEnv } from '../../env'

const MOST_CHANNELS = 32

interface Options {
  readonly audio: AudioHost
  readonly env: Pick<PageEnv, 'now'>
  readonly config: ProControlConfig
  readonly scope: Scope
  /** `at`: the moment on the page's clock at which it was complete. */
  hear(report: LtcInputReport, at: number): void
  ended(): void
}

/** Reads LTC from a sound input, until its scope ends. The signal itself is never heard. */
export async function openLtcInput({ audio, env, config, scope, hear, ended }: Options): Promise<void> {
  const { audioInputId, audioChannel: channel, fps } = config
  if (!audio.capture) throw new Error('当前运行环境无法读取音频输入设备。')
  const stream = await audio.capture({
    ...(audioInputId && { deviceId: { exact: audioInputId } }),
    channelCount: { ideal: MOST_CHANNELS },
    echoCancellation: false,
    noiseSuppression: false,
    autoGainControl: false,
  })
  const tracks = stream.getTracks()
  scope.add(() => {
    for (const track of tracks) track.stop()
  })
  if (scope.ended) return
  const count = tracks[0]?.getSettings().channelCount
  if (count !== undefined && channel >= count) {
    throw new Error(`所选输入设备只有 ${count} 个通道，请重新选择 LTC 输入通道。`)
  }
  for (const track of tracks) {
    track.addEventListener('ended', ended)
    scope.add(() => track.removeEventListener('ended', ended))
  }

  const context = audio.newContext({ latencyHint: 'interactive' })
  scope.add(() => void context.close().catch(() => {}))
  await loadWorklet(context, LTC_INPUT.module)
  if (scope.ended) return
  const node = audio.newWorklet(context, LTC_INPUT.processor, {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    outputChannelCount: [1],
    channelCount: MOST_CHANNELS,
    channelCountMode: 'max',
    processorOptions: { fps, channel } satisfies LtcInputOptions,
  })
  /** What the system and the browser hold of the sound, as far as they say so. */
  const { latency = 0 } = (tracks[0]?.getSettings() ?? {}) as { latency?: number }
  const onItsWay = latency + context.baseLatency
  node.port.onmessage = ({ data }: MessageEvent<LtcInputReport>) => {
    const age = 'contextTime' in data ? Math.max(0, context.currentTime - data.contextTime) + onItsWay : 0
    hear(data, env.now() - age * 1000)
  }
  const source = context.createMediaStreamSource(stream)
  scope.add(() => {
    node.port.onmessage = null
    attempt(() => source.disconnect())
    attempt(() => node.disconnect())
  })
  // Without a way to an output nothing would be processed.
  source.connect(node).connect(context.destination)
  await context.resume()
}
