import { isAudioTrack } from '#shared/show/records'
import { clamp } from '#shared/values'
import { sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { PlaybackList } from '../core/state'
import { standAt, startList } from '../starting/playback-lists'

/** What the leading computer has said last of ducking and loops holds on for what sounds. */
export function keepSound({ env, engine, following, library }: PlayerCore): void {
  const led = following.host.get()
  if (led?.ducked && Number.isFinite(led.duckingPercent)) {
    const duckingPercent = Math.round(clamp(led.duckingPercent, 0, 100))
    env.preferences.set({ duckingEnabled: true, duckingPercent })
  }
  const kept = [...following.loops.get()].flatMap(([id, { loop }]) => {
    const deck = engine.decks.get(id)
    const track = library.track(id)
    return deck && track && sounds(deck) ? [[id, { loop, own: track.loop }] as const] : []
  })
  following.loops.set(new Map(kept))
}

function listOf(core: PlayerCore, id: string): PlaybackList | undefined {
  const track = core.library.track(id)
  const project = core.library.projectOf(id)
  if (!track || !isAudioTrack(track) || !project) return undefined
  const pinned = project.sequential ? (project.sequentialCategoryId ?? null) : undefined
  return startList(core, track, undefined, pinned)
}

/** "Next", and a running sequence, go on from where the leading computer was. */
export function keepPlace(core: PlayerCore): void {
  const { engine, memory, store } = core
  const { playingId } = store.get()
  const playing = [...engine.decks].filter(([, deck]) => sounds(deck)).map(([id]) => id)
  for (const id of new Set([...playing, ...(playingId ? [playingId] : [])])) {
    const list = listOf(core, id)
    if (list) memory.playbackLists.set(id, list)
  }
  const list = memory.playbackLists.get(playingId ?? '')
  if (playingId && list) standAt(core, playingId, list)
}
