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

/** That of a CD. */
const FULL_RATE = 44_100
const USUAL_RATE = 48_000

/**
 * A context has the rate of the system's output at that moment, and keeps it for every other one. A headset for calls
 * would leave the hall with dull music.
 */
function newContext({ audio }: EngineHost, latencyHint: 'playback' | 'interactive'): AudioContext {
  const context = audio.newContext({ latencyHint })
  if (context.sampleRate >= FULL_RATE) return context
  void context.close()
  return audio.newContext({ latencyHint, sampleRate: USUAL_RATE })
}

/**
 * A context that plays on a device. After half a minute of pure silence the browser would give the device back, and
 * the next cue would wait for it: so there is always a trace of sound.
 */
export function openOutputContext(
  host: EngineHost,
  latencyHint: 'playback' | 'interactive' = 'playback',
): AudioContext {
  const context = newContext(host, latencyHint)
  const presence = context.createConstantSource()
  presence.offset.value = PRESENCE
  presence.connect(context.destination)
  presence.start()
  context.addEventListener('statechange', () => {
    if (context.state === 'running') host.outputOpened?.()
  })
  return context
}
