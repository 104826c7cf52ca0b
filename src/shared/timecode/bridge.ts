/*
 * Declares the calls, messages and events by which MTC output is controlled, each with its channel
 * name. Outgoing arguments are rebuilt field by field, so that other properties of the caller's
 * objects don't go along. A transport message also carries the time at which its arguments were
 * put together, as a third value that the caller doesn't give.
 */
import { event, message, request } from '#shared/bridge/kinds'
import { isRecord } from '#shared/values'

export interface MtcTransport {
  trackId?: string | null
  position?: number
  playing?: boolean
  playbackRate?: number
  locate?: boolean
  outputLatencySeconds?: number
}

export interface MtcOutput {
  readonly id: string
  readonly name: string
}

export interface MtcError {
  session: string
  error: string
}

/**
 * Gives the arguments for the listener as a list of one, or null unless both fields are strings.
 */
function readMtcError(value: unknown): [MtcError] | null {
  if (!isRecord(value)) return null
  const { session, error } = value
  return typeof session === 'string' && typeof error === 'string' ? [{ session, error }] : null
}

export const timecodeBridge = {
  ombrixProMtc: {
    list: request<() => { outputs: MtcOutput[] }>('pro-mtc:list'),
    start: request<(config: { outputId: string; fps: number; offset: number }) => { session: string }>(
      'pro-mtc:start',
      {
        // With `?.` a missing config gives undefined fields here instead of throwing.
        send: (config) => [{ outputId: config?.outputId, fps: config?.fps, offset: config?.offset }],
        restart: 'start',
      },
    ),
    transport: message<(session: string, transport: MtcTransport) => void>(
      'pro-mtc:transport',
      (session, transport) => [
        session,
        {
          trackId: transport?.trackId,
          position: transport?.position,
          playing: transport?.playing,
          playbackRate: transport?.playbackRate,
          locate: transport?.locate,
          outputLatencySeconds: transport?.outputLatencySeconds,
        },
        Date.now(),
      ],
    ),
    stop: request<(session: string) => void>('pro-mtc:stop'),
    onError: event<(failure: MtcError) => void>('pro-mtc:error', {
      needsFunction: 'MTC 输出处理器无效',
      receive: readMtcError,
    }),
  },
}
