import { attempt } from '../graph'
import { canChangeSink, changeSink, isNowhere, reopenSink, sinkIdOf } from './change-sink'
import type { EngineHost } from './open-context'

/** A device that has failed is tried again this often. */
const REOPEN_MS = 500
/** A card that is started meanwhile waits so long for it: the system's sound service starts anew in less. */
const RETURN_LIMIT_MS = 3000
const LOOK_MS = 20

/** The device on which the programme is heard: it can be exchanged for another one, or fail and come back. */
export function createProgrammeDevice(host: EngineHost, context: AudioContext, programme: AudioNode) {
  const selectable = canChangeSink(context) ? context : null
  let element: HTMLAudioElement | null = null
  if (selectable) {
    programme.connect(context.destination)
  } else {
    const destination = context.createMediaStreamDestination()
    programme.connect(destination)
    element = host.audio.newMedia()
    element.srcObject = destination.stream
    element.play().catch(() => {})
  }

  /** Ends when the context plays on its newest output. */
  let moved: Promise<unknown> = Promise.resolve()
  const inTurn = (move: () => Promise<void>) => {
    const moving = moved.then(move)
    moved = moving.catch(() => {})
    return moving
  }
  let device = 'default'
  let reopening = false
  async function reopen(): Promise<void> {
    if (!selectable || reopening || context.state === 'closed') return
    reopening = true
    const opened = await inTurn(async () => {
      await host.outputLost?.()
      await reopenSink(selectable, device, host.env.timer)
    })
      .then(wake)
      .then(
        () => true,
        () => false,
      )
    reopening = false
    // It may have failed once more meanwhile.
    if (opened && !isNowhere(selectable)) return
    host.env.timer(REOPEN_MS, () => {
      if (isNowhere(selectable)) void reopen()
    })
  }
  context.addEventListener('error', () => void reopen())

  async function returned(): Promise<void> {
    for (let waited = 0; selectable && isNowhere(selectable) && waited < RETURN_LIMIT_MS; waited += LOOK_MS) {
      await new Promise<void>((resolve) => void host.env.timer(LOOK_MS, resolve))
    }
  }

  /** Starts a context that was suspended by the page, or interrupted by the system. */
  async function wake(): Promise<void> {
    for (let last: unknown; last !== moved; ) {
      last = moved
      await last
    }
    if (context.state !== 'running') await context.resume()
  }

  return {
    kind: selectable ? 'context' : 'media-bridge',
    wake,
    /** Ends when it plays, also after a failure. */
    async ready(): Promise<void> {
      await returned()
      await wake()
      if (element?.paused) element.play().catch(() => {})
    },
    /** True when the programme now plays on that device. */
    async route(deviceId: string): Promise<boolean> {
      if (selectable) {
        await inTurn(() => changeSink(selectable, deviceId, host.env.timer))
        device = deviceId
        return true
      }
      if (!element || !('setSinkId' in element)) return deviceId === 'default'
      await element.setSinkId(sinkIdOf(deviceId))
      return true
    },
    dispose(): void {
      if (!element) return
      const stream = element.srcObject as MediaStream | null
      attempt(() => element?.pause())
      element.srcObject = null
      for (const track of stream?.getTracks() ?? []) track.stop()
    },
  }
}
