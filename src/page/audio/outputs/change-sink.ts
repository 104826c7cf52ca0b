import type { PageEnv } from '../../env'
import { whenAudioTimePassed } from '../params'

const NOWHERE = { type: 'none' } as const

export type SelectableContext = AudioContext & {
  setSinkId(id: string | typeof NOWHERE): Promise<void>
  readonly sinkId?: string | object
}

export function canChangeSink(context: AudioContext): context is SelectableContext {
  return 'setSinkId' in context
}

/** The browser's name for a device. */
export const sinkIdOf = (deviceId: string) => (deviceId === 'default' ? '' : deviceId)

const RESTART_LIMIT_MS = 1000

/**
 * Moves a context to a device, and waits until it plays there: a context that is moved again or woken
 * before that is silent for good. So is one that is moved right after it was sent to where it is.
 */
export async function changeSink(
  context: SelectableContext,
  deviceId: string,
  timer: PageEnv['timer'],
): Promise<void> {
  const sinkId = sinkIdOf(deviceId)
  if (context.sinkId === sinkId) return
  const stands = context.state === 'running'
  await context.setSinkId(sinkId)
  if (!stands) return
  await new Promise<void>((resolve) => {
    const next = context.currentTime + 1 / context.sampleRate
    const stopLimit = timer(RESTART_LIMIT_MS, () => {
      stopWaiting()
      resolve()
    })
    const stopWaiting = whenAudioTimePassed(context, timer, next, { pollMs: 2, standing: 'wait' }, () => {
      stopLimit()
      resolve()
    })
  })
}

/**
 * Opens the device anew after it has failed. The context alone would run on, into the void: a system
 * whose sound service didn't answer for some seconds would have silenced the whole show.
 */
export async function reopenSink(
  context: SelectableContext,
  deviceId: string,
  timer: PageEnv['timer'],
): Promise<void> {
  if (!isNowhere(context)) await context.setSinkId(NOWHERE)
  await changeSink(context, deviceId, timer)
}

/** It failed, and nobody has sent the context anywhere since. */
export const isNowhere = ({ sinkId }: SelectableContext) => typeof sinkId === 'object'
