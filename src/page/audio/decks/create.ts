import type { Track } from '#shared/show/records'
import type { AudioHost, PageEnv } from '../../env'
import { Decoder } from '../decoders/decoder'
import type { LoopRange } from '../decoders/loop-file'
import { createTrackChannelRouter } from './channel-router'
import type { Deck, OutputBus } from './deck'
import { replaceDecoder } from './exchange'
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
  /** Repeats this range of the file without end; without one, the deck plays the file. */
  range: LoopRange | null
  /** Where the decoder waits, in media seconds. */
  position: number
}

/**
 * Opens a card's file on a bus, silent and idle. The owner installs `listen` and `armCueEnd`, and puts the deck into
 * the engine's map. Throws when the stages cannot be wired.
 */
export function createDeck({
  audio,
  env,
  context,
  destination,
  track,
  range,
  ...options
}: DeckOptions): Deck {
  const envelope = context.createGain()
  envelope.gain.value = 0
  const channelRouter = createTrackChannelRouter(context, track.channelMode)
  const way = { audio, context, into: channelRouter.input, src: track.src }
  const open: Deck['open'] = (latest, form, position) =>
    new Decoder({ ...way, track: latest, range: form, position })
  let decoder: Decoder
  try {
    channelRouter.output.connect(envelope)
    envelope.connect(destination)
    decoder = open(track, range, options.position)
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
    moveTo(position) {
      this.exchange?.cancel()
      const { decoder, audio } = this
      const isHeard = !audio.paused && audio.playbackRate > 0
      if (isHeard || decoder.range || decoder.holds(position)) decoder.moveTo(position)
      else replaceDecoder(this, open(this.assetTrack, null, position))
    },
    pause() {
      this.exchange?.cancel()
      this.decoder.pause()
    },
    open,
    next: null,
    knownPass: 0,
    lastPass: Number.POSITIVE_INFINITY,
    plannedPass: null,
    knownEnd: null,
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
    listen: () => () => {},
    stopListening: () => {},
    armCueEnd: () => {},
    appliedSettings: playbackSettingsKey(track, options.loudnessEnabled),
    endTimer: null,
    fadeIn: null,
  }
}
