import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'
import { playDecoder, StartTimeout } from '../../audio/decks/begin'
import type { Deck } from '../../audio/decks/deck'
import { silenceDeck } from '../../audio/decks/envelope'
import { isBusy } from '../../audio/decks/questions'
import { decoderRested } from '../../audio/decks/rest'
import { t } from '../../text/i18n'
import { type PlayerCore, primaryOf } from '../core/core'
import type { StartOps, StartOutcome } from '../core/ops'
import { MEDIA_FAILED } from '../decks/deck-events'
import { abandonDeck, beginDeck, cardNow, confirmDeck } from '../decks/deck-start'
import { recordPlaybackList } from './playback-lists'
import { monitorUnknown } from './routes'
import { checkBeforeStart } from './start-check'
import { callerOf, requestStart, type StartRequest } from './start-request'

/**
 * The one road of a music card to its output. It reserves a place before the first wait, and asks after
 * every wait whether it is still wanted: a start that was overtaken leaves no notice, no mark, no sound.
 */
export function createStart(core: PlayerCore): StartOps {
  const { library, guards, moments, engine, ops } = core

  return {
    async playCue(card, options = {}) {
      const track = library.track(card.id) ?? card
      if (!isAudioTrack(track) || options.startAllowed?.() === false) return 'withdrawn'
      const refusal = guards.start(track, 'request', callerOf(options))
      if (refusal) {
        if (refusal.message) ops.notify(refusal.message)
        return 'withdrawn'
      }
      const deck = engine.decks.get(track.id)
      if (options.kind === 'marker' && deck && isBusy(deck)) return 'withdrawn'
      if (monitorUnknown(core, [track])) return 'withdrawn'
      const start = requestStart(core, track, options)
      if (!start) return 'withdrawn'
      const { bus, by, restart } = start
      moments.tell('command', { kind: 'start', by, cards: [{ id: track.id, bus }], restart })
      try {
        const ready = await checkBeforeStart(core, start)
        return ready ? await sound(core, start, ready) : 'withdrawn'
      } finally {
        start.lease.release(track.id)
      }
    },
  }
}

async function sound(core: PlayerCore, start: StartRequest, track: AudioTrack): Promise<StartOutcome> {
  const { library, memory, engine, ops } = core
  const { id, bus } = start
  const owner = library.projectOf(id)
  if (!owner || !start.lease.isCurrent(id)) return 'withdrawn'
  const command = start.command()
  if (start.exclusive) {
    for (const [other, deck] of engine.decks) {
      if (other !== id && deck.outputBus === bus && deck.pending) abandonDeck(deck)
    }
  }
  captureSequence(core, start, owner)
  recordPlaybackList(core, start, track)

  let deck: Deck | null = null
  let generation = 0
  try {
    deck = start.wanted(track) ? ops.ensureDeck(track, bus, start.by) : null
    if (!deck) return 'withdrawn'
    const position = start.plain ? core.seeks.get(track, bus) : start.position?.()
    const resumePaused = start.kind === 'resume'
    if (!resumePaused) memory.pausedPlayback.delete(id)
    generation = beginDeck(core, deck, ops.scheduledTrack(track), {
      command,
      restart: start.restart,
      resumePaused,
      position,
    })
    const wanted = stillWanted(core, start, deck, generation)
    await start.route.connect(() => wanted('waiting'))
    await decoderRested(deck)
    if (!wanted('waiting')) return 'withdrawn'
    await playDecoder(deck, (own) => cardNow(core, own, track))
    if (!wanted('sounding')) return 'withdrawn'
  } catch (error) {
    if (!deck || deck.disposed || deck.generation !== generation) return 'withdrawn'
    fail(core, start, track, deck, error)
    return deck.audio.error || error instanceof StartTimeout ? 'broken' : 'withdrawn'
  }
  core.store.batch(() => {
    confirmDeck(core, deck, track)
    if (start.exclusive) {
      for (const [other, otherDeck] of engine.decks) {
        const newer = (memory.startCommands.get(otherDeck) ?? 0) > command
        if (other !== id && otherDeck.outputBus === bus && !newer) ops.fadeAndStopDeck(other)
      }
      // A paused card may have no deck any more, and is over all the same.
      for (const [other, { outputBus }] of memory.pausedPlayback) {
        if (outputBus === bus && !engine.decks.has(other)) memory.pausedPlayback.delete(other)
      }
    }
    if (start.kind === 'marker') return
    if (memory.bus[bus].commandGeneration === command) takeTransport(core, start, deck)
    else followUntilNewerSounds(core, start, deck)
  })
  return 'sounding'
}

/** A card that is played by itself makes the selected cards the part of the sequence that is played. */
function captureSequence({ ops }: PlayerCore, start: StartRequest, owner: Project): void {
  if (start.kind !== 'cue' || !start.restart) return
  ops.prepareSequentialStart(owner, start.scope, start.selection.ids)
}

/** Answers whether the start still owns its deck and may go on; if it may not, the deck is made idle. */
export function stillWanted(
  { library }: PlayerCore,
  start: Pick<StartRequest, 'id' | 'bus' | 'wanted'>,
  deck: Deck,
  generation: number,
) {
  return (phase: 'waiting' | 'sounding') => {
    if (deck.disposed) return false
    if (deck.generation !== generation || !deck.playRequested) {
      if (!deck.pending && !deck.playRequested) {
        silenceDeck(deck)
        deck.pause()
      }
      return false
    }
    const track = library.track(start.id)
    const sameFile = start.bus === 'main' || track?.src === deck.sourceUrl
    if (track && sameFile && start.wanted(track, phase)) return true
    abandonDeck(deck)
    return false
  }
}

/** A newer start gets the transport once it sounds, and it may fail: until then the transport isn't left empty. */
function followUntilNewerSounds({ store, ops }: PlayerCore, { id, bus }: StartRequest, deck: Deck): void {
  if (ops.readPlaybackSession(primaryOf(store.get(), bus))) return
  if (bus === 'monitor') store.set({ monitorPrimaryId: id })
  else ops.turnPrimary(id, deck.position)
}

function takeTransport({ store, memory, clock, ops }: PlayerCore, start: StartRequest, deck: Deck): void {
  const { id, bus, kind, mayFocus } = start
  const scope = memory.playbackLists.get(id)?.navigationScope ?? start.scope
  const position = deck.position
  const selected = store.get().selection.primaryId === id
  if (start.role === 'song' && kind !== 'resume') {
    ops.commitShowNavigation(id, scope, bus, start.navigation, start.selection)
  }
  if (bus === 'monitor') {
    store.set({ monitorPrimaryId: id, monitorOutputError: '' })
    if (!selected) return
    clock.setTrack(id, position)
    ops.setTransportMonitorId(id)
  } else {
    if (mayFocus ? mayFocus() : selected) ops.setTransportMonitorId(null)
    ops.turnPrimary(id, position)
  }
}

function fail(core: PlayerCore, start: StartRequest, track: AudioTrack, deck: Deck, error: unknown): void {
  const { store, ops } = core
  const { name, message } = error instanceof Error ? error : new Error(String(error))
  if (name === 'AbortError') {
    abandonDeck(deck)
  } else if (start.bus === 'monitor') {
    store.set({ monitorOutputError: message })
    ops.failPlayback(track, deck, `监听播放失败：${message}`)
  } else if (name === 'NotAllowedError') {
    abandonDeck(deck)
    ops.notify(`"${track.title}"需要再次点击才能播放（浏览器自动播放限制）`, 'error')
  } else if (deck.audio.error) {
    ops.failPlayback(track, deck, MEDIA_FAILED)
  } else {
    ops.failPlayback(
      track,
      deck,
      // Behind a name, the reason would stay Chinese.
      `播放失败：${error instanceof StartTimeout ? message : `${name}: ${t(message)}`}`,
    )
  }
}
