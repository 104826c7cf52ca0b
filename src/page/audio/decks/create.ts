import type { Track } from '#shared/show/records'
import type { AudioHost, PageEnv } from '../../env'
import { createTrackChannelRouter } from './channel-router'
import type { Deck, OutputBus } from './deck'
import { createDecoder } from './decoder'
import { playbackSettingsKey } from './gain'

export interface DeckOptions {
  audio: AudioHost
  env: Pick<PageEnv, 'timer'>
  context: AudioContext
  /** The input of the bus. */
  destination: AudioNode
  outputBus: OutputBus
  track: Track & { readonly src: string }
  loudnessEnabled: boolean
  /** Where the decoder waits, in media seconds. */
  position: number
}

/**
 * Opens a card's file on a bus, silent and idle. The owner installs the handlers of the media element
 * and `armCueEnd`, and puts the deck into the engine's map. Throws when the stages cannot be wired.
 */
export function createDeck({ audio, env, context, destination, track, ...options }: DeckOptions): Deck {
  const envelope = context.createGain()
  envelope.gain.value = 0
  const channelRouter = createTrackChannelRouter(context, track.channelMode)
  const { position } = options
  let decoder: Deck['decoder']
  try {
    channelRouter.output.connect(envelope)
    envelope.connect(destination)
    decoder = createDecoder({ audio, context, into: channelRouter.input, track, position })
  } catch (error) {
    envelope.disconnect()
    channelRouter.dispose()
    throw error
  }
  return {
    decoder,
    get audio() {
      return this.decoder.audio
    },
    get position() {
      return this.decoder.position
    },
    get pass() {
      return this.decoder.pass
    },
    moveTo(place) {
      this.decoder.moveTo(place)
    },
    envelope,
    timer: env.timer,
    channelRouter,
    outputBus: options.outputBus,
    sourceUrl: track.src,
    assetTrack: track,
    loudnessEnabled: options.loudnessEnabled,
    rampTimer: null,
    rampToken: 0,
    isFadingOut: false,
    generation: 0,
    pending: false,
    order: 0,
    playRequested: false,
    disposed: false,
    waiting: false,
    midway: false,
    armCueEnd: () => {},
    appliedSettings: playbackSettingsKey(track, options.loudnessEnabled),
    endTimer: null,
    fadeIn: null,
  }
}
