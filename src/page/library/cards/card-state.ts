import type { DragEvent } from 'react'
import { playbackSeconds } from '#shared/audio/playback-rate'
import type { Locale, UiPreferences } from '#shared/preferences/ui-preferences'
import { cueLabel } from '#shared/show/cards'
import type { Placement } from '#shared/show/cells/list-order'
import { isAudioTrack, isNoteTrack, type Track } from '#shared/show/records'
import { formatTime } from '#shared/text/time'
import type { IconName } from '../../controls/icon'
import { CLASS } from '../../marks'
import type { MarkerLinkSource } from '../../player/commands/display'
import { t } from '../../text/i18n'
import type { CardSurface } from './palette'

/** Where a card of a search result lives. */
export interface SourceLabel {
  readonly projectName: string
  readonly categoryName: string
}

/** What a card asks of the library; one object for all cards, for as long as the library lives. */
export interface CardActions {
  onSelect(track: Track, keys: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean }): void
  /** Plays music, opens the text of a note and the sheet of a programme. */
  onPlay(track: Track): void
  onReorderStart(event: DragEvent, track: Track): void
  onReorderEnd(): void
  /** The card lies inside the marquee that is being drawn. */
  isSwept(id: string): boolean
}

/** What a card and a list row are drawn from. */
export interface CardProps {
  track: Track
  platform: string
  actions: CardActions
  sourceLabel?: SourceLabel | undefined
  markerLinkSources?: readonly MarkerLinkSource[] | undefined
  onUnlinkMarkerSource?: ((sourceId: string, time: number) => void) | undefined
  monitorEnabled: boolean
  /** It sounds on another output than it should: the change counts from its next start. */
  monitorPending: boolean
  stopAfterPlaying: boolean
  selected: boolean
  /** "Next" has chosen it and not started it yet. */
  selectionPending: boolean
  nowPlaying: boolean
  /** It was fired, and takes a while to sound. */
  starting: boolean
  /** The transport shows it; it may be paused. */
  isPrimary: boolean
  playbackFailure?: string | undefined
  /** A copy in another pitch is being made. */
  preparing: boolean
  /** It may be played although its media check is still to come. */
  canPrepare: boolean
  canReorder: boolean
  dropPlacement: Placement | null
}

type Phase = 'preparing' | 'starting' | 'interrupted' | 'failed' | 'checking' | 'ready'

/** In words, and in a character for narrow cards. */
interface Status {
  readonly full: string
  readonly short: string
}

export interface CardState {
  readonly kind: 'music' | 'note' | 'program'
  readonly title: string
  /** What keeps it from playing, if anything. */
  readonly phase: Phase
  readonly status: Status
  /** Why it can't play, in the words of whoever found out. */
  readonly detail: string | undefined
  readonly monitor: boolean
  readonly monitorPending: boolean
  /** Output and end of the card in words; empty when they are the usual ones. */
  readonly description: string
  readonly played: boolean
  /** The transport holds it where it was paused. */
  readonly paused: boolean
  readonly selected: boolean
  readonly busy: boolean
  /** How the card wears its own colour; absent where the state has a say. */
  readonly surface: CardSurface | undefined
  /** What the listener hears, in minutes and seconds. */
  readonly time: string
  /** The classes that styles and other parts of the page know the state by. */
  readonly classes: string
}

const PREPARING = '这首曲目正在准备变调音频，请完成后再播放；其他音乐可正常播放。'

function phaseOf({ track, preparing, starting, nowPlaying, playbackFailure }: CardProps): Phase {
  if (preparing) return 'preparing'
  if (starting && !nowPlaying) return 'starting'
  if (playbackFailure) return 'interrupted'
  return track.status === 'error' ? 'failed' : track.status
}

function statusOf(phase: Phase, track: Track, locale: Locale): Status {
  switch (phase) {
    case 'preparing':
      return { full: t('变调准备中'), short: locale === 'en' ? '…' : '调' }
    case 'starting':
      return { full: t('启动中'), short: locale === 'en' ? '…' : '启' }
    case 'interrupted':
      return { full: t('播放中断'), short: '!' }
    case 'failed':
      return { full: t('文件异常'), short: t('错') }
    case 'checking':
      return { full: t(track.error ? '待检查' : '检查中'), short: t('检') }
    case 'ready':
      return { full: t('就绪'), short: locale === 'en' ? 'R' : '就' }
  }
}

type Looks = Pick<UiPreferences, 'playedTrackStyle' | 'fullCardColor' | 'locale'>

/** The one derivation behind a card of the grid and a row of the list. */
export function cardState(props: CardProps, looks: Looks): CardState {
  const { track, nowPlaying, playbackFailure, monitorEnabled, stopAfterPlaying, dropPlacement } = props
  const music = isAudioTrack(track)
  const phase = music ? phaseOf(props) : 'ready'
  const monitor = monitorEnabled && music && track.monitorOutput === true
  const monitorPending = monitorEnabled && music && props.monitorPending
  const selected = props.selected && !props.selectionPending
  const paused = music && props.isPrimary && !nowPlaying && phase === 'ready'
  const played =
    looks.playedTrackStyle && music && track.hasPlayed === true && !nowPlaying && !paused && phase === 'ready'
  const inColour = music && !monitor && phase === 'ready'
  const classes = [
    selected && CLASS.selected,
    !music && 'text',
    // What sounds looks so, whatever its file's check may say meanwhile.
    nowPlaying ? 'playing' : phase !== 'ready' && phase,
    monitor && 'monitor',
    monitor && looks.fullCardColor && phase === 'ready' && 'strong',
    paused && 'paused',
    inColour && !nowPlaying && 'coloured',
    played && 'played',
    dropPlacement && `drop-${dropPlacement}`,
  ]
  return {
    kind: music ? 'music' : (track.kind ?? 'note'),
    title: music ? cueLabel(track) : track.title,
    phase,
    status: statusOf(phase, track, looks.locale),
    detail: phase === 'preparing' ? PREPARING : playbackFailure || track.error || undefined,
    monitor,
    monitorPending,
    description: [
      monitor && t('监听通道'),
      monitorPending && t('下次播放生效'),
      music && track.jumpToStandby && t('播放结束后跳转候场'),
      music && stopAfterPlaying && t('本次播放结束后停止'),
    ]
      .filter(Boolean)
      .join(' · '),
    played,
    paused,
    selected,
    busy: phase === 'preparing' || phase === 'starting' || props.selectionPending,
    surface: inColour ? surfaceOf(nowPlaying, played, looks.fullCardColor) : undefined,
    time: formatTime(playbackSeconds(track.duration, track.playbackRate)),
    classes: classes.filter(Boolean).join(' '),
  }
}

function surfaceOf(nowPlaying: boolean, played: boolean, filled: boolean): CardSurface {
  if (nowPlaying) return 'playing'
  if (!filled) return 'selection'
  return played ? 'played' : 'idle'
}

/** After the name stands what the card does. */
export function stateSign({ paused, selected }: CardState, nowPlaying: boolean): IconName | null {
  if (nowPlaying) return 'disc'
  if (paused) return 'pause'
  return selected ? 'selected' : null
}

/** A text card tells its kind in words. */
export function textCardLabel(track: Track): string {
  return isNoteTrack(track) && track.kind === 'program' ? t('节目单') : t('提示卡')
}
