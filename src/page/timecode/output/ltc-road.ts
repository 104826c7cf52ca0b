import { LTC_OUTPUT, type LtcOutputOptions, type LtcTransport } from '#shared/timecode/worklets'
import { attempt } from '../../audio/graph'
import { canChangeSink, changeSink } from '../../audio/outputs/change-sink'
import { openOutputContext } from '../../audio/outputs/open-context'
import { loadWorklet } from '../../audio/worklets'
import type { OutputRoad, RoadOptions } from './road'
import { isDedicated, LTC_INTERFACE_LOST, validateLtcOutputRoute } from './route-check'

/** On Linux the signal of a lost interface goes on in the system's output until somebody lists the devices. */
const LOOK_MS = 200
const ROUTE_CHANGED = '主音频路由已变更，LTC 输出已关闭。请重新确认独立路由。'

/** A sound signal on an interface of its own, made on the audio thread. */
export async function openLtcRoad(options: RoadOptions): Promise<OutputRoad> {
  const { player, config, scope, fail } = options
  const { outputs, store, desktop } = player
  const { outputAudioId: deviceId } = config

  await desktop?.ombrixRecording.beforePlayback?.()
  if (!isDedicated(deviceId) || config.outputChannel < 1) {
    throw new Error('请选择独立 LTC 输出设备和通道，不能使用系统默认输出。')
  }
  const problem = () => validateLtcOutputRoute(outputs.records.get(), store.get().outputDeviceId, deviceId)
  await outputs.refresh()
  const refusal = problem()
  if (refusal) throw new Error(refusal)

  const { context, node } = await openSignal(options)
  const send = (transport: Omit<LtcTransport, 'type'>) =>
    node.port.postMessage({ type: 'transport', ...transport } satisfies LtcTransport)
  scope.add(() => {
    const nothing = { playing: false, position: 0, contextTime: 0, locate: false, outputLatencySeconds: 0 }
    attempt(() => send(nothing))
    node.port.onmessage = null
    attempt(() => node.disconnect())
  })
  node.port.onmessage = () => fail('播放器时钟更新中断，LTC 已静音并关闭。请检查播放后重新启用。')
  node.connect(context.destination)
  await context.resume()

  const interrupted = () => {
    if (context.state !== 'running') fail('LTC 音频输出已中断，时间码输出已关闭。')
  }
  context.addEventListener('statechange', interrupted)
  scope.add(() => context.removeEventListener('statechange', interrupted))
  const check = () => {
    const message = problem()
    if (message) fail(message === LTC_INTERFACE_LOST ? message : ROUTE_CHANGED)
  }
  scope.add(outputs.records.subscribe(check))
  scope.add(outputs.lookEvery(LOOK_MS))
  scope.add(
    store.watch(
      (state) => state.outputDeviceId,
      () => fail(ROUTE_CHANGED),
    ),
  )
  // What changed while the signal was being opened.
  check()

  return {
    step({ running, position, locate, outputLatencySeconds, policy }) {
      send({
        playing: running,
        position: policy.offset + position,
        contextTime: context.currentTime,
        locate,
        outputLatencySeconds,
      })
    },
    latency: () => context.outputLatency || 0,
  }
}

/**
 * A context of its own on the interface, with a silent processor on the wanted channel. It plays as far ahead as the
 * programme does: a busy computer then tears neither.
 */
async function openSignal({ host, config, scope }: RoadOptions) {
  const { outputAudioId, outputChannel: channel, fps, outputLevelDb: levelDb } = config
  const context = openOutputContext(host)
  scope.add(() => void context.close().catch(() => {}))
  if (!canChangeSink(context)) throw new Error('当前系统不支持独立 LTC 设备路由。')
  await changeSink(context, outputAudioId, host.env.timer)

  const { destination } = context
  const most = destination.maxChannelCount
  if (channel > most) throw new Error(`此设备最多支持 ${most} 个输出通道。`)
  const channelCount = Math.min(most, Math.max(2, channel))
  const discrete = { channelCount, channelCountMode: 'explicit', channelInterpretation: 'discrete' } as const
  Object.assign(destination, discrete)
  await loadWorklet(context, LTC_OUTPUT.module)
  const node = host.audio.newWorklet(context, LTC_OUTPUT.processor, {
    ...discrete,
    numberOfInputs: 0,
    numberOfOutputs: 1,
    outputChannelCount: [channelCount],
    processorOptions: { fps, channel, levelDb } satisfies LtcOutputOptions,
  })
  return { context, node }
}
