import { isPlayable } from '#shared/show/order/standby'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { OutputBus } from '../../audio/decks/deck'
import { applyChecked, CHECK_UNFINISHED, failedCheck, isUnconfirmed } from '../../media/card-checks'
import { firstAnswer } from '../../media/playable-audio'
import type { PlayerCore } from '../core/core'
import type { TrackPatch } from '../core/ops'
import type { PlaybackRole } from '../core/state'
import type { StartRequest } from './start-request'

const STILL_CHECKING = '音乐仍在检查中，READY 后才可播放'

function tellUnready({ ops }: PlayerCore, track: AudioTrack, bus: OutputBus): void {
  const kind = track.status === 'error' && bus === 'main' ? 'error' : 'info'
  ops.notify(track.error || STILL_CHECKING, kind)
}

/** True: no check can help this card any more, and the operator was told what is wrong with it. */
export function refuseUnready(core: PlayerCore, track: AudioTrack, bus: OutputBus, marker = false): boolean {
  const isCheckedAgain = !!track.src && isUnconfirmed(track) && !marker
  if (core.ops.canPlay(track) || isCheckedAgain) return false
  tellUnready(core, track, bus)
  return true
}

/**
 * The card, proven to play. A card that still waits for its check is checked now, ahead of all others.
 * None: the start was superseded, or the operator was told what is wrong with the card.
 */
export async function checkBeforeStart(core: PlayerCore, start: StartRequest): Promise<AudioTrack | null> {
  const { memory, library, ops } = core
  const { id } = start
  const marker = start.kind === 'marker'
  const read = () => {
    const track = library.track(id)
    return track && isAudioTrack(track) ? track : null
  }
  const refuse = (message: string, kind: 'info' | 'error') => {
    ops.notify(message, kind)
    return null
  }

  if (ops.isRestoredResourcePending(id)) {
    const track = await checkedUnlessOvertaken(core, start, read, () => ops.prepareRestoredTracks([id]))
    if (!track) return null
    if (track.status !== 'ready') return marker ? null : refuse(track.error || CHECK_UNFINISHED, 'error')
  }

  let track = read()
  if (!track) return null
  const unconfirmed = isUnconfirmed(track)
  if (track.src && (track.status === 'ready' || unconfirmed)) {
    memory.inspections.delete(id)
    if (!start.independent) dropInspections(core, start)
  }
  if (track.src && unconfirmed && !marker) {
    const answer = await recheck(core, start, track, read)
    if (!answer) return null
    if (answer.status !== 'ready') return refuse(answer.error || CHECK_UNFINISHED, 'error')
    track = answer
  }
  if (isPlayable(track)) return track
  tellUnready(core, track, start.bus)
  return null
}

/** Lets a start wait for the media check of its cards; false when another command took one over meanwhile. */
export async function awaitCheck(
  { memory: { inspections } }: PlayerCore,
  ids: readonly string[],
  check: () => Promise<unknown>,
  role: PlaybackRole = 'song',
): Promise<boolean> {
  const waiting = { role }
  for (const id of ids) inspections.set(id, waiting)
  await check()
  const ours = ids.filter((id) => inspections.get(id) === waiting)
  for (const id of ours) inspections.delete(id)
  return ours.length === ids.length
}

/** The card after a check, unless something took the start over meanwhile. */
async function checkedUnlessOvertaken(
  core: PlayerCore,
  start: StartRequest,
  read: () => AudioTrack | null,
  check: () => Promise<unknown>,
): Promise<AudioTrack | null> {
  const { memory } = core
  const { id, bus } = start
  const marker = start.kind === 'marker'
  const command = start.command()
  const projectSwitch = memory.projectSwitchGeneration
  const ours = await awaitCheck(core, [id], check, start.role)
  const overtaken = (marker || !start.independent) && memory.bus[bus].commandGeneration !== command
  const track = read()
  if (!ours || overtaken || !track || !start.wanted(track)) return null
  if (start.plain && memory.projectSwitchGeneration !== projectSwitch) return null
  return track
}

/** An earlier check could not confirm the file: it is checked again before it may sound. */
async function recheck(
  core: PlayerCore,
  start: StartRequest,
  track: AudioTrack,
  read: () => AudioTrack | null,
): Promise<AudioTrack | null> {
  let patchFor: PatchOfCheck = () => ({})
  const latest = await checkedUnlessOvertaken(core, start, read, async () => {
    patchFor = await firstAnswer(inspect(core, track), askBrowser(core, track))
  })
  if (!latest || !sameFile(latest, track)) return null
  if (start.independent && latest.solo && !track.solo) return null
  core.ops.patchTrack(track.id, patchFor(latest))
  return read()
}

type PatchOfCheck = (latest: AudioTrack) => TrackPatch

const sameFile = (one: AudioTrack, other: AudioTrack) =>
  one.src === other.src && one.mediaId === other.mediaId

async function inspect(core: PlayerCore, track: AudioTrack): Promise<PatchOfCheck> {
  try {
    const playable = await core.audioChecks.inspectPlayableAudio(track.src!, track)
    return (latest) => applyChecked(latest, playable)
  } catch (error) {
    return () => failedCheck(error)
  }
}

async function askBrowser({ audioChecks }: PlayerCore, track: AudioTrack): Promise<PatchOfCheck | null> {
  const playable = await audioChecks.askBrowserSoon(track.src!, track)
  return playable && ((latest) => applyChecked(latest, playable))
}

/** Finds out what has become of a card whose file has just failed. */
export async function checkAgain(core: PlayerCore, track: AudioTrack): Promise<void> {
  const patchFor = await inspect(core, track)
  const latest = core.library.track(track.id)
  if (latest && isAudioTrack(latest) && sameFile(latest, track)) {
    core.ops.patchTrack(track.id, patchFor(latest))
  }
}

/** A start that replaces others ends those that still wait for their media check. */
function dropInspections({ memory, library, ops }: PlayerCore, start: StartRequest): void {
  for (const id of memory.inspections.keys()) {
    const track = library.track(id)
    if (!track || ops.desiredOutputBus(track) === start.bus) memory.inspections.delete(id)
  }
}
