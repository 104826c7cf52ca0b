import type { Stop } from '#shared/scope'
import { attempt } from '../graph'
import { canChangeSink, changeSink, sinkIdOf } from '../outputs/change-sink'
import { type EngineHost, openOutputContext } from '../outputs/open-context'

/** The way from the monitor bus to its device. Closed, nothing is heard there. */
export interface MonitorSink {
  /** Plays on that device, still closed; fails with a text for the operator. */
  route(deviceId: string): Promise<void>
  plays(): boolean
  setOpen(open: boolean): void
  onInterrupted(run: () => void): Stop
  /** For good: it can never be heard again. */
  close(): void
}

/**
 * A context of its own takes the sound as it comes. A media element would bend its pitch by up to a tenth,
 * for seconds, to meet the clock of the second device.
 */
export function createMonitorSink(host: EngineHost, stream: MediaStream): MonitorSink {
  const context = openOutputContext(host)
  const outlet = context.createGain()
  outlet.gain.value = 0
  context.createMediaStreamSource(stream).connect(outlet).connect(context.destination)
  const plays = () => context.state === 'running'

  return {
    plays,
    async route(deviceId) {
      if (!canChangeSink(context)) throw new Error('当前系统不支持独立监听设备输出。')
      await changeSink(context, deviceId, host.env.timer)
      if ((context.sinkId ?? '') !== sinkIdOf(deviceId)) throw new Error('监听设备路由未生效，监听已停止。')
      if (!plays()) await context.resume()
    },
    setOpen(open) {
      outlet.gain.value = open ? 1 : 0
    },
    onInterrupted(run) {
      const changed = () => {
        if (!plays()) run()
      }
      context.addEventListener('statechange', changed)
      context.addEventListener('error', run)
      return () => {
        context.removeEventListener('statechange', changed)
        context.removeEventListener('error', run)
      }
    },
    close() {
      outlet.gain.value = 0
      attempt(() => outlet.disconnect())
      context.close().catch(() => {})
    },
  }
}
