import type { Track } from '#shared/show/records'
import type { AudioHost, PageEnv } from '../../env'
import { attempt } from '../graph'
import { createTrackChannelRouter } from './channel-router'
import type { Deck, OutputBus } from './deck'
import { applyDecoderSettings, HELD_SECONDS, playbackSettingsKey } from './gain'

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
export function createDeck(options: DeckOptions): Deck {
  const { context, track } = options
  const audio = options.audio.newMedia(track.src)
  applyDecoderSettings(audio, track)
  audio.preload = 'auto'
  audio.volume = 1
  const source = context.createMediaElementSource(audio)
  const envelope = context.createGain()
  envelope.gain.value = 0
  const held = context.createDelay(2 * HELD_SECONDS)
  // Whole frames, or each sample would be blended with its neighbour.
  held.delayTime.value = Math.round(HELD_SECONDS * context.sampleRate) / context.sampleRate
  const channelRouter = createTrackChannelRouter(context, track.channelMode)
  try {
    source.connect(channelRouter.input)
    channelRouter.output.connect(held).connect(envelope)
    envelope.connect(options.destination)
  } catch (error) {
    attempt(() => source.disconnect())
    channelRouter.dispose()
    throw error
  }
  audio.currentTime = options.position
  return {
    audio,
    source,
    envelope,
    timer: options.env.timer,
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
