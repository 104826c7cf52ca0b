import type { AudioHost, PageEnv } from '../../env'

export interface EngineHost {
  readonly audio: AudioHost
  readonly env: PageEnv
  /** A context has begun to play on a device, for the first time or anew. */
  outputOpened?(): void
  /**
   * The programme's device has failed, and is about to be opened anew: the browser takes only outputs that it has heard
   * of, and nobody lists them while nothing plays.
   */
  outputLost?(): Promise<void>
}

/** Far below what any device can play. */
const PRESENCE = 1e-9

/**
 * A context that plays on a device. After half a minute of pure silence the browser would give the device back, and
 * the next cue would wait for it: so there is always a trace of sound.
 */
export function openOutputContext(
  { audio, outputOpened }: EngineHost,
  latencyHint: 'playback' | 'interactive' = 'playback',
): AudioContext {
  const context = audio.newContext({ latencyHint })
  const presence = context.createConstantSource()
  presence.offset.value = PRESENCE
  presence.connect(context.destination)
  presence.start()
  context.addEventListener('statechange', () => {
    if (context.state === 'running') outputOpened?.()
  })
  return context
}
