import type { AudioTrack } from '#shared/show/records'
import { playDecoder } from '../../../src/page/audio/decks/begin'
import { createDeck } from '../../../src/page/audio/decks/create'
import type { Deck, OutputBus } from '../../../src/page/audio/decks/deck'
import { disposeDeck } from '../../../src/page/audio/decks/disposal'
import { confirmEnvelope, scheduleCueEnvelope } from '../../../src/page/audio/decks/envelope'
import { loopDeckSmoothly, seekDeckSmoothly } from '../../../src/page/audio/decks/seek'
import { applyDeckSettings } from '../../../src/page/audio/decks/settings'
import { stopDeckWithFade } from '../../../src/page/audio/decks/stopping'
import { createAudioEngine } from '../../../src/page/audio/engine'
import { attachMarkerLinkPlayback } from '../../../src/page/audio/marker-watcher'
import { attachSpectrum } from '../../../src/page/audio/meters/spectrum-drawing'
import { createOutputDevices } from '../../../src/page/audio/outputs/devices'
import { browserAudio, browserEnv } from '../../../src/page/browser-env'
import { testCard } from '../../../src/page/testing/card'
import { createEar } from './ear'

const RATE = 48_000

export interface Tone {
  hertz: number
  seconds: number
  /** Peak level, where 1 is full scale; 0.5 when absent. */
  level?: number
  /** Seconds at which a few samples are no numbers. */
  brokenAt?: number
}

/** A float file, as a sound editor writes it: it can hold more than full scale, and rubbish. */
function toneFile({ hertz, seconds, level = 0.5, brokenAt }: Tone): string {
  const samples = Float32Array.from({ length: 2 * seconds * RATE }, (_, index) => {
    const frame = index >> 1
    if (brokenAt !== undefined && Math.abs(frame - brokenAt * RATE) < 5) return Number.NaN
    return level * Math.sin((2 * Math.PI * hertz * frame) / RATE)
  })
  const header = new DataView(new ArrayBuffer(44))
  const text = (at: number, value: string) => {
    for (const [index, letter] of [...value].entries()) header.setUint8(at + index, letter.charCodeAt(0))
  }
  text(0, 'RIFF')
  header.setUint32(4, 36 + samples.byteLength, true)
  text(8, 'WAVEfmt ')
  header.setUint32(16, 16, true)
  header.setUint16(20, 3, true)
  header.setUint16(22, 2, true)
  header.setUint32(24, RATE, true)
  header.setUint32(28, RATE * 8, true)
  header.setUint16(32, 8, true)
  header.setUint16(34, 32, true)
  text(36, 'data')
  header.setUint32(40, samples.byteLength, true)
  return URL.createObjectURL(new Blob([header, samples], { type: 'audio/wav' }))
}

const audio = browserAudio()
const env = browserEnv({
  preferences: null as never,
  visible: () => true,
  onVisible: () => () => {},
})
const engine = createAudioEngine({ audio, env })
const cards = new Map<string, { deck: Deck; track: AudioTrack & { src: string } }>()
const messages: string[] = []
let stopDrawing = () => {}
engine.onMonitorUnavailable((message) => messages.push(message))

const once = (target: EventTarget, event: string) =>
  new Promise((resolve) => target.addEventListener(event, resolve, { once: true }))

/** The engine alone, driven as the Player drives it. */
const page = {
  engine,
  messages,
  /** The markers that have fired, by card, with the position at which they did. */
  fired: {} as Record<string, { time: number; position: number }[]>,

  async outputs(): Promise<Record<string, string>> {
    const records = await audio.outputs!()
    const outputs = records.filter((record) => record.kind === 'audiooutput')
    return Object.fromEntries(outputs.map((record) => [record.label, record.deviceId]))
  },

  async load(id: string, tone: Tone, patch: Partial<AudioTrack> = {}, bus: OutputBus = 'main') {
    if (cards.has(id)) page.remove(id)
    const track = testCard(id, { duration: tone.seconds, src: toneFile(tone), ...patch })
    const context = await engine.resumeContext(100)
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
    cards.set(id, { deck, track })
    await once(deck.audio, 'canplaythrough')
  },

  async start(id: string): Promise<void> {
    const { deck, track } = cards.get(id)!
    deck.generation += 1
    deck.playRequested = true
    deck.markerPlayback?.begin(deck.audio.currentTime)
    await playDecoder(deck, () => track)
    confirmEnvelope(deck, track)
  },

  /** Turns a sounding card back at the end of each pass. */
  loop(id: string): void {
    const { deck, track } = cards.get(id)!
    deck.armCueEnd = () => {
      const left = track.duration - deck.audio.currentTime
      if (left > 0.004) deck.endTimer = env.timer(Math.max(3, (left - 0.03) * 1000), deck.armCueEnd)
      else loopDeckSmoothly(deck, { current: () => true, track: () => track })
    }
    // A busy machine looks too late now and then: the decoder has run dry and has to start anew.
    deck.audio.onended = () => {
      deck.markerPlayback?.loop()
      deck.audio.currentTime = 0
      scheduleCueEnvelope(deck, track)
      void deck.audio.play().then(deck.armCueEnd)
    }
    deck.armCueEnd()
  },

  /** Links markers of a card; those that fire are found in `fired`. */
  watchMarkers(id: string, times: number[]): void {
    const { deck, track } = cards.get(id)!
    const links = times.map((time) => ({ time, targetId: 'another' }))
    const fired: { time: number; position: number }[] = []
    page.fired[id] = fired
    deck.markerPlayback = attachMarkerLinkPlayback(deck.audio, {
      timer: env.timer,
      position: () => deck.position,
      pass: () => deck.pass,
      getState: () => ({
        links,
        cueIn: 0,
        cueOut: track.duration,
        enabled: deck.playRequested,
        blocked: deck.isFadingOut || deck.stopRequest !== undefined,
      }),
      onTrigger({ time }) {
        fired.push({ time, position: deck.audio.currentTime })
      },
    })
  },

  seek(id: string, position: number): Promise<number> {
    const { deck, track } = cards.get(id)!
    return new Promise((committed, failed) => {
      seekDeckSmoothly(deck, position, { current: () => true, track: () => track, committed, failed })
    })
  },

  edit(id: string, patch: Partial<AudioTrack>): void {
    const { deck, track } = cards.get(id)!
    applyDeckSettings(deck, { ...track, ...patch })
    deck.channelRouter!.setMode(patch.channelMode)
  },

  stop(id: string, seconds: number): Promise<string> {
    const { deck, track } = cards.get(id)!
    return new Promise((stopped) => stopDeckWithFade(deck, track, seconds, 'rewind', stopped))
  },

  remove(id: string): void {
    const { deck, track } = cards.get(id)!
    engine.decks.delete(id)
    disposeDeck(deck)
    cards.delete(id)
    URL.revokeObjectURL(track.src)
  },

  /** Draws into a canvas as large as the panel's: the spectrum, or a bare ground as often as that. */
  draw(what: 'spectrum' | 'ground' | 'nothing'): void {
    stopDrawing()
    document.body.replaceChildren()
    stopDrawing = () => {}
    if (what === 'nothing') return
    const size = 'position: relative; display: block; width: 788px; height: 264px; background: #0d1613'
    if (what === 'spectrum') {
      const { analysis } = engine
      const element = document.body.appendChild(document.createElement('div'))
      element.style.cssText = size
      stopDrawing = attachSpectrum(element, { analysis, compact: false, active: true, enabled: true })
      return
    }
    const canvas = document.body.appendChild(document.createElement('canvas'))
    canvas.style.cssText = size
    const ratio = Math.min(2, devicePixelRatio)
    Object.assign(canvas, { width: 788 * ratio, height: 264 * ratio })
    const drawing = canvas.getContext('2d')!
    let frame = 0
    const timer = setInterval(() => {
      frame += 1
      drawing.fillStyle = frame % 2 ? '#79cdb8' : '#6bb3dc'
      drawing.fillRect(0, 0, canvas.width, canvas.height)
    }, 1000 / 30)
    stopDrawing = () => clearInterval(timer)
  },

  /** How late a waiting card sounds after its start, beside a bare media element in the same context. */
  async startDelays(rounds: number): Promise<{ card: number[]; bare: number[] }> {
    const tone = { hertz: 200, seconds: 2 }
    await page.load('measured', tone)
    const context = engine.ensureAudioEngine(100)
    const ear = await createEar(context)
    engine.masterGain!.connect(ear.input)
    const bare = audio.newMedia(toneFile(tone))
    context.createMediaElementSource(bare).connect(ear.input)
    const delays = { card: [] as number[], bare: [] as number[] }
    const pause = () => new Promise((resolve) => setTimeout(resolve, 150 + Math.random() * 30))
    for (let round = 0; round < rounds; round++) {
      await pause()
      const card = await ear.delayOf(async () => {
        await engine.resumeContext(100)
        await engine.routeOutput('default')
        await page.start('measured')
      })
      delays.card.push(card)
      await page.stop('measured', 0)
      await pause()
      delays.bare.push(await ear.delayOf(() => bare.play()))
      bare.pause()
      bare.currentTime = 0
    }
    return delays
  },

  /** Keeps the programme on an output for as long as there is one, as the Player does. */
  async follow(deviceId: string): Promise<void> {
    const devices = createOutputDevices({
      audio,
      env,
      platform: 'linux',
      current: deviceId,
      async onFallback(fallback) {
        messages.push(`fallback: ${await engine.routeOutput(fallback)}`)
        devices.setCurrent(fallback)
      },
    })
    devices.lookEvery(500)
    await engine.routeOutput(deviceId)
  },
}

export type EnginePage = typeof page
Object.assign(window, { page })
