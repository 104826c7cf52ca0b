import { Scope } from '#shared/scope'
import type { SoundEnd, SoundListener } from '../system-sound'
import { IAudioCaptureClient, IAudioClient, takePackets } from './audio-client'
import { WindowsFailure } from './com'
import type { OpenClient } from './open-client'
import { Pauses } from './pauses'

/** In seconds, by the clock from which Windows takes the times of its packets. */
const now = () => Number(process.hrtime.bigint()) / 1e9

/** Brings what a client hears until `stop`; releases all that was opened for it. */
export async function hearClient(
  open: (scope: Scope) => OpenClient | Promise<OpenClient>,
  listener: SoundListener,
  stop: AbortSignal,
): Promise<SoundEnd> {
  const scope = new Scope()
  try {
    const { client, format, more } = await open(scope)
    const capture = IAudioClient.GetService(scope, client, IAudioCaptureClient.id)
    IAudioClient.Start(client)
    const pauses = new Pauses(format.rate, now())
    const bringSilence = (frames: number) => {
      if (frames > 0) listener.onFrames(new Float32Array(frames * format.channels))
    }
    listener.onFormat(format)
    try {
      while (true) {
        for (const packet of takePackets(capture, format.channels)) {
          bringSilence(pauses.before(packet, now()))
          listener.onFrames(packet.samples)
        }
        if (stop.aborted) break
        bringSilence(pauses.until(now()))
        await more()
      }
      IAudioClient.Stop(client)
      return 'stopped'
    } catch (error) {
      // Its output was pulled out or set up anew, or Windows' sound service has ended.
      if (error instanceof WindowsFailure) return 'moved'
      throw error
    }
  } finally {
    scope.dispose()
  }
}
