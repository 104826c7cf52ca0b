import { type CSSProperties, memo } from 'react'
import { displayShortcut } from '#shared/keyboard/shortcuts'
import { isAudioTrack, isNoteTrack, isProgramTrack, type TextTrack, type Track } from '#shared/show/records'
import { Icon } from '../../controls/icon'
import { cueCardStyle } from '../../editing/text/cue-style'
import { RichCueText } from '../../editing/text/rich-cue-text'
import { ATTRIBUTE, CLASS } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { MarkerLinkBadge } from '../../transport/marker-links/marker-link-badge'
import { CueEndBadges, MonitorOutputBadge, TrackAudioBadges } from './badges'
import { type CardProps, type CardState, cardState, stateSign, textCardLabel } from './card-state'
import './track-list-row.css'
import { useCardGestures, useSweptMark } from './use-card-gestures'

const TEXT_LENGTH = 220
const NOTHING = '—'

interface TrackListRowProps extends CardProps {
  /** Its place among the cards. */
  index: number
  /** Counted over music alone. */
  musicNumber: number | undefined
  categoryName: string
  top: number
  height: number
}

/** A card as a row of the list. */
export const TrackListRow = memo(function TrackListRow(props: TrackListRowProps) {
  const { track, sourceLabel, index, top, height } = props
  const preferences = useUiPreferences()
  const state = cardState(props, preferences)
  const { dragging, gestures } = useCardGestures(props)
  const element = useSweptMark(props)
  const category = sourceLabel?.categoryName ?? props.categoryName
  const status = isNoteTrack(track) ? textCardLabel(track) : statusText(props, state)

  const sign = stateSign(state, props.nowPlaying)
  const classes = [CLASS.row, state.classes, dragging && 'dragging', index % 2 === 1 && 'odd']
  const texts = { category, status, quick: quickInformation(props) }
  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds a button of its own, and it is dragged
    <div
      ref={element}
      role="button"
      tabIndex={0}
      {...gestures}
      {...{ [ATTRIBUTE.trackId]: track.id, [ATTRIBUTE.trackKind]: state.kind }}
      className={classes.filter(Boolean).join(' ')}
      style={{ ...rowStyle(track, preferences), top, height }}
      aria-pressed={props.selected}
      aria-busy={state.busy || undefined}
      aria-label={spokenLabel(track, state, texts)}
      title={tooltip(props, state, texts)}
    >
      <span className="aside figure" aria-hidden="true">
        {props.musicNumber}
      </span>
      {isAudioTrack(track) ? <MusicName {...props} state={state} /> : <TextName {...props} track={track} />}
      <span className="aside cut row-category">{category}</span>
      <span className="figure">{isAudioTrack(track) ? state.time : NOTHING}</span>
      <span className="row-status cut">
        {(state.phase === 'failed' || state.phase === 'interrupted') && <Icon name={state.phase} />}
        <span>{status}</span>
        {state.monitorPending && (
          <small title={t('正在播放的音乐改派通道后，下次播放生效。')}>{t('下次播放生效')}</small>
        )}
      </span>
      <span className="aside cut row-quick">{texts.quick || NOTHING}</span>
      {sign && <Icon name={sign} className="sign" />}
    </div>
  )
})

function rowStyle(track: Track, preferences: ReturnType<typeof useUiPreferences>): CSSProperties {
  if (!isAudioTrack(track)) return cueCardStyle(track)
  return {
    '--colour': track.cardColor,
    '--played': preferences.playedStripColor,
    '--tag': track.tagColor,
    '--name-scale': preferences.musicListNameFontScale,
    '--tag-scale': preferences.musicListTagFontScale,
  } as CSSProperties
}

function statusText({ nowPlaying }: CardProps, { phase, status, paused, played }: CardState): string {
  if (phase !== 'ready') return status.full
  if (nowPlaying) return t('播放中')
  if (paused) return t('已暂停')
  return played ? t('已播放') : status.full
}

function quickInformation({ track, platform, stopAfterPlaying }: CardProps): string {
  if (!isAudioTrack(track)) return ''
  const parts = [
    track.quickPlayKey && displayShortcut(track.quickPlayKey, platform, t),
    stopAfterPlaying ? t('结束后停') : track.loop && t('循环'),
    track.solo && t('独奏'),
    track.jumpToStandby && t('候场'),
  ]
  return parts.filter(Boolean).join(' · ')
}

interface Texts {
  category: string
  status: string
  quick: string
}

function spokenLabel(track: Track, state: CardState, { category, status }: Texts): string {
  if (isNoteTrack(track)) return [textCardLabel(track), state.title, track.noteText ?? ''].join(' · ')
  const label = t('{0}，{1}，{2}，{3}', [state.title, category, state.time, status])
  return state.description ? `${label}，${state.description}` : label
}

function tooltip({ track, sourceLabel }: CardProps, state: CardState, texts: Texts): string {
  const parts = isNoteTrack(track)
    ? [textCardLabel(track), state.title, track.noteText, sourceLabel?.projectName, texts.category]
    : [
        state.title,
        state.title !== track.title && track.title,
        texts.category,
        state.detail ? t(state.detail) : texts.status,
        texts.quick,
        state.description,
      ]
  return parts.filter(Boolean).join(' · ')
}

/** Above the name stands where the card comes from, its tag, or the name of its file. */
function MusicName({ state, ...props }: TrackListRowProps & { state: CardState }) {
  const { track, sourceLabel } = props
  const source = sourceLabel && `${sourceLabel.projectName} · ${sourceLabel.categoryName}`
  const above = source ?? track.tagLabel ?? (state.title === track.title ? undefined : track.title)
  return (
    <span className="row-name">
      {above && (
        <small className={source || !track.tagLabel ? 'cut' : 'cut row-tag'} title={above}>
          {above}
        </small>
      )}
      <span className="row-title">
        <strong className="cut">{state.title}</strong>
        <MarkerLinkBadge sources={props.markerLinkSources} onUnlink={props.onUnlinkMarkerSource} />
        {state.monitor && <MonitorOutputBadge />}
        <CueEndBadges standby={track.jumpToStandby === true} stop={props.stopAfterPlaying} />
        <TrackAudioBadges track={track} />
      </span>
    </span>
  )
}

function TextName({ track, sourceLabel }: TrackListRowProps & { track: TextTrack }) {
  const source = sourceLabel && `${sourceLabel.projectName} · ${sourceLabel.categoryName}`
  const above = source ?? (isProgramTrack(track) ? textCardLabel(track) : undefined)
  return (
    <span className="row-name">
      {above && <small className="cut">{above}</small>}
      <strong className="cut">
        {isProgramTrack(track) ? (
          track.programName || track.title || t('未命名节目单')
        ) : (
          <RichCueText card={track} maxCharacters={TEXT_LENGTH} />
        )}
      </strong>
    </span>
  )
}
