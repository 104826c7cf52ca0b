import type { AudioTrack } from '#shared/show/records'
import { createTestAudio } from '../testing/audio-host'
import { testCard } from '../testing/card'
import { createTestEnv } from '../testing/env'
import { createDeck } from './decks/create'
import type { OutputBus } from './decks/deck'
import { confirmEnvelope, openEnvelope } from './decks/envelope'
import { createAudioEngine } from './engine'

/** An engine on test devices, which can sound cards the way the Player does. */
export function createTestEngine() {
  const env = createTestEnv()
  const audio = createTestAudio(env.clock)
  const engine = createAudioEngine({ audio, env })

  return {
    env,
    audio,
    engine,
    advance: env.advance,
    /** How loud an output plays the card. */
    level: (id: string, deviceId?: string) => audio.heard(deviceId)[`/media/${id}`] ?? 0,
    async play(id: string, patch: Partial<AudioTrack> = {}, bus: OutputBus = 'main') {
      const track = testCard(id, patch)
      audio.files.set(track.src, { seconds: track.duration })
      const context = engine.ensureAudioEngine(100)
      const resumed = engine.resumeContext(100)
      await env.advance(0.1)
      await resumed
      const deck = createDeck({
        audio,
        env,
        context,
        destination: bus === 'monitor' ? engine.getMonitorInput() : engine.masterGain!,
        outputBus: bus,
        track,
        range: null,
        loudnessEnabled: true,
        position: track.cueIn,
      })
      engine.decks.set(id, deck)
      await env.advance(0.1)
      deck.generation += 1
      deck.playRequested = true
      openEnvelope(deck, track)
      const started = deck.audio.play()
      await env.advance(0)
      await started
      confirmEnvelope(deck, track)
      return { deck, track, media: audio.playerOf(track.src)! }
    },
  }
}
