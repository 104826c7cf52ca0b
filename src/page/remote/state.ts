import { safePlaybackRate } from '#shared/audio/playback-rate'
import type { RemoteState } from '#shared/remote/records'
import { cueLabel } from '#shared/show/cards'
import { isAudioTrack, type Track } from '#shared/show/records'
import { remoteTextCues } from '#shared/stage/text-cues'
import { unlessSame } from '#shared/values'
import type { Lyrics } from '../lyrics/lyrics'
import { memo } from '../player/core/memo'
import type { DeckFacts } from '../player/core/ops'
import type { Player } from '../player/player'
import type { Stage } from '../stage/stage'
import { createRemoteLists } from './lists'
import { remoteNavigationPreview } from './navigation-preview'

export interface ShownToPhones {
  readonly stage: Pick<Stage, 'assistant' | 'notice'>
  readonly lyrics: Pick<Lyrics, 'lyricsEnabled'>
}

export type Transport = Pick<
  RemoteState,
  'playingTrackId' | 'playingName' | 'isPlaying' | 'isFading' | 'position' | 'duration' | 'rate' | 'volume'
>

const fadesOut = ({ bus, phase, stop }: DeckFacts) =>
  bus === 'main' && phase !== 'silent' && stop?.mode === 'rewind'

/** What moves by itself. */
export const createTransportReader =
  ({ store, library, derived, ops }: Player) =>
  (): Transport => {
    const { playingId, volume } = store.get()
    // What a marker has started never leads, and a stop leaves the transport at once: the hall hears both to the end.
    const isLoose = (deck: DeckFacts) => deck.id === derived.hall()?.id || fadesOut(deck)
    const loose = playingId === null ? ops.readDecks().find(isLoose) : undefined
    const playing = library.track(loose?.id ?? playingId)
    const session = ops.readPlaybackSession(playingId)
    return {
      playingTrackId: playing?.id ?? '',
      playingName: playing ? cueLabel(playing) : '',
      isPlaying: session?.sounding ?? loose !== undefined,
      isFading: loose !== undefined && fadesOut(loose),
      position: (loose ?? session)?.position ?? 0,
      duration: playing?.duration ?? 0,
      rate: safePlaybackRate(playing?.playbackRate),
      volume: volume / 100,
    }
  }

/** Reads the player as phones see it. What changes only with the library stays the same objects until then. */
export function createStateReader(
  player: Player,
  { stage, lyrics }: ShownToPhones,
  readTransport: () => Transport,
): () => RemoteState {
  const { env, store, library, derived, guards } = player
  const lists = createRemoteLists(player)
  let textCards: readonly Track[] = []
  const textCues = memo(() => {
    const cards = library.activeProject()?.tracks.filter((track) => !isAudioTrack(track)) ?? []
    textCards = unlessSame(textCards, cards)
    return [textCards]
  }, remoteTextCues)

  return () => {
    const { showLocked } = store.get()
    const transport = readTransport()
    const { locale } = env.preferences.get()
    const show = library.activeProject()
    const { selected } = derived.readSelection()
    const lyricsEnabled = lyrics.lyricsEnabled()
    return {
      locale,
      lyricsEnabled,
      lyrics: (lyricsEnabled && library.track(transport.playingTrackId)?.lyrics) || null,
      navigation: remoteNavigationPreview(player),
      sampledAt: env.wallClock(),
      stageAssistant: stage.assistant.state.get(),
      notice: stage.notice.get(),
      canSendNotice: guards.remote('notice-send', 'phone') === null,
      canEditTextCues: guards.remote('editTextCue', 'phone') === null,
      projectId: show?.id ?? '',
      projectName: show?.name ?? '',
      showLocked,
      canClearPlayed: show?.tracks.some((track) => track.hasPlayed === true) ?? false,
      ...lists(),
      textCues: textCues(),
      selectedTrackId: selected && isAudioTrack(selected) ? selected.id : '',
      ...transport,
    }
  }
}
