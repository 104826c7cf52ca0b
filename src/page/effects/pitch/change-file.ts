import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { Player } from '../../player/player'
import type { FileChange, PitchWork } from './pitch-copy'
import type { TrackAudioPreparation } from './preparation'

export const LOCKED = '请先解除演出锁和时间码跟随。'
const IN_USE = '这首曲目正在播放、淡出或准备播放，请先停止该曲目再变调；其他音乐无需停止。'

/** Makes or finds the file that the card is to play. */
export type FindFile = (work: PitchWork, track: AudioTrack) => Promise<FileChange>

interface ChangingFile extends Pick<PitchWork, 'audio' | 'operation'> {
  player: Player
  preparation: TrackAudioPreparation
  /** The card is held back from now on. */
  preparing(trackId: string): void
  cancel(): void
}

/** By its name: the address of a card that was not checked yet is still to come. */
const sameFile = (one: AudioTrack, other: AudioTrack) =>
  one.mediaId === other.mediaId &&
  one.originalMediaId === other.originalMediaId &&
  (one.pitchSemitones ?? 0) === (other.pitchSemitones ?? 0)

/** Gives a card another file in one change. It can't start meanwhile; whatever else changes its file cancels this. */
export async function changeFile(
  { player, audio, operation, preparation, preparing, cancel }: ChangingFile,
  card: AudioTrack,
  findFile: FindFile,
): Promise<void> {
  const { store, library, guards, desktop, audioChecks, env, ops } = player
  const { id } = card
  const requireRest = () => {
    if (guards.sound()) throw new Error(LOCKED)
    if (ops.isCardInUse(id)) throw new Error(IN_USE)
  }
  const present = () => {
    const now = library.track(id)
    return now && isAudioTrack(now) && sameFile(now, card) ? now : null
  }

  requireRest()
  const token = preparation.begin(id)
  preparing(id)
  const { activeProjectId } = store.get()
  const isAsItWas = () => present() !== null && store.get().activeProjectId === activeProjectId
  const stopWatching = store.watch(isAsItWas, cancel)
  try {
    const change = await findFile({ desktop, audio, operation, audioChecks, env }, card)
    requireRest()
    stopWatching()
    const patch = change(present()!)
    store.batch(() => {
      if (patch.src) ops.letDecksGo([id])
      ops.patchTrack(id, patch)
    })
  } finally {
    stopWatching()
    preparation.finish(token)
  }
}
