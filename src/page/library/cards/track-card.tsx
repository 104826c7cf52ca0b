import { type CSSProperties, memo, useMemo } from 'react'
import { displayShortcut } from '#shared/keyboard/shortcuts'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import { isAudioTrack, isProgramTrack, type Track } from '#shared/show/records'
import { Icon, type IconName } from '../../controls/icon'
import { cueCardStyle } from '../../editing/text/cue-style'
import { RichCueText } from '../../editing/text/rich-cue-text'
import { ATTRIBUTE, CLASS } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { MarkerLinkBadge } from '../../transport/marker-links/marker-link-badge'
import { CueEndBadges, MonitorOutputBadge, TrackAudioBadges } from './badges'
import { type CardProps, type CardState, cardState, stateSign, textCardLabel } from './card-state'
import { CardWaveform } from './card-waveform'
import { musicCardPalette } from './palette'
import { MusicCardConvergeBorder } from './playing-border'
import './track-card.css'
import { useCardGestures, useSweptMark } from './use-card-gestures'

const TEXT_LENGTH = 800

/** Over the waveform stands why a card can't play. */
const SIGNS: Partial<Record<CardState['phase'], IconName>> = {
  preparing: 'waiting',
  starting: 'waiting',
  checking: 'waiting',
  failed: 'failed',
  interrupted: 'interrupted',
}

interface TrackCardProps extends CardProps {
  /** On screen, not merely drawn ahead of scrolling. */
  displayActive: boolean
}

/** A card in its cell of the grid. */
export const TrackCard = memo(function TrackCard(props: TrackCardProps) {
  const { track, sourceLabel } = props
  const preferences = useUiPreferences()
  const state = cardState(props, preferences)
  const { dragging, gestures } = useCardGestures(props)
  const element = useSweptMark(props)
  const style = useCardStyle(track, state)

  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds a button of its own, and it is dragged
    <div
      ref={element}
      role="button"
      tabIndex={0}
      {...gestures}
      {...{ [ATTRIBUTE.trackId]: track.id, [ATTRIBUTE.trackKind]: state.kind }}
      className={[CLASS.card, state.classes, dragging && 'dragging', !props.displayActive && 'resting']
        .filter(Boolean)
        .join(' ')}
      style={style}
      aria-pressed={props.selected}
      aria-busy={state.busy || undefined}
      aria-label={spokenLabel(props, state)}
      title={tooltip(state)}
    >
      {state.kind === 'music' && <i className="card-band" />}
      {sourceLabel && (
        <span className="card-source cut">{`${sourceLabel.projectName} · ${sourceLabel.categoryName}`}</span>
      )}
      {isAudioTrack(track) ? <Music {...props} state={state} /> : <Text track={track} />}
    </div>
  )
})

function useCardStyle(track: Track, { surface }: CardState): CSSProperties {
  const { playedCardColor, playedStripColor, musicNameFontScale, musicTagFontScale } = useUiPreferences()
  return useMemo(() => {
    if (!isAudioTrack(track)) return cueCardStyle(track)
    const { cardColor, tagColor } = track
    return {
      ...musicCardPalette(surface ?? 'playing', cardColor, tagColor, playedCardColor),
      '--colour': cardColor,
      '--played': playedStripColor,
      '--name-scale': musicNameFontScale,
      '--tag-scale': musicTagFontScale,
    }
  }, [track, surface, playedCardColor, playedStripColor, musicNameFontScale, musicTagFontScale])
}

function spokenLabel({ track, playbackFailure }: CardProps, state: CardState): string {
  const trouble = {
    preparing: `，${state.status.full}`,
    starting: `，${state.status.full}`,
    interrupted: `，${t(playbackFailure ?? '')}`,
    failed: t('，素材异常：{0}', [t(track.error || '无法读取')]),
    checking: '',
    ready: '',
  }
  return `${state.title}${state.description && `，${state.description}`}${trouble[state.phase]}`
}

function tooltip({ title, detail, description }: CardState): string {
  const reason = detail ? `${title}：${t(detail)}` : title
  return description ? `${reason} · ${description}` : reason
}

function Music({ track, state, platform, ...props }: TrackCardProps & { state: CardState }) {
  const { duration } = track
  const percent = (seconds: number) => (seconds / duration) * 100
  const sign = track.status === 'error' ? 'failed' : SIGNS[state.phase]
  const does = stateSign(state, props.nowPlaying)
  const key = track.quickPlayKey ? displayShortcut(track.quickPlayKey, platform, t) : ''
  return (
    <>
      <div className="card-picture">
        <CardWaveform
          id={track.id}
          title={state.title}
          peaks={track.waveform}
          detail={track.waveformDetail}
          duration={duration}
          cueIn={duration > 0 ? percent(cueStart(track)) : 0}
          cueOut={duration > 0 ? percent(cueEnd(track)) : 100}
          active={props.nowPlaying || state.paused}
          primary={props.isPrimary}
          inView={props.displayActive}
        />
        {sign && <Icon name={sign} className="card-sign" />}
        {state.monitorPending && (
          <span className="card-pending badge" title={t('正在播放的音乐改派通道后，下次播放生效。')}>
            {t('下次播放生效')}
          </span>
        )}
      </div>
      <div className={track.tagLabel ? 'card-title' : 'card-title alone'}>
        {state.monitor && <MonitorOutputBadge />}
        <MarkerLinkBadge sources={props.markerLinkSources} onUnlink={props.onUnlinkMarkerSource} />
        <CueEndBadges standby={track.jumpToStandby === true} stop={props.stopAfterPlaying} />
        <strong className="cut">{state.title}</strong>
        {does && <Icon name={does} className="sign" />}
      </div>
      {track.tagLabel && (
        <div className="card-tag cut" title={track.tagLabel}>
          {track.tagLabel}
        </div>
      )}
      <div className="card-meta">
        <span className="card-facts">
          {key && <kbd title={key}>{key}</kbd>}
          <TrackAudioBadges track={track} />
          <span className="card-time figure">{state.time}</span>
        </span>
        <Flags track={track} state={state} stop={props.stopAfterPlaying} />
      </div>
      {props.nowPlaying && <MusicCardConvergeBorder />}
    </>
  )
}

/** All badges in words and once more in single characters; the styles show those that fit. */
function Flags({ track, state, stop }: { track: Track; state: CardState; stop: boolean }) {
  const { status, phase, detail } = state
  // From right to left, as the styles line them up.
  const flags = [
    { ...status, tip: detail ? t(detail) : status.full, phase },
    track.solo && { full: t('独奏'), short: t('独'), tip: t('独奏') },
    track.loop && !stop && { full: t('循环'), short: t('循'), tip: t('循环') },
    stop && { full: t('结束后停'), short: t('停'), tip: t('本次播放结束后停止') },
  ].filter((flag) => !!flag)
  const strip = (length: 'full' | 'short') => (
    <span className={length}>
      {flags.map((flag) => (
        <span key={flag.full} className={'phase' in flag ? `badge ${flag.phase}` : 'badge'} title={flag.tip}>
          {flag[length]}
        </span>
      ))}
    </span>
  )
  return (
    <span className="card-flags">
      {strip('short')}
      {strip('full')}
    </span>
  )
}

function Text({ track }: { track: Track }) {
  if (isProgramTrack(track)) {
    const name = track.programName || track.title || t('未命名节目单')
    return (
      <>
        <small>{textCardLabel(track)}</small>
        <p title={name}>{name}</p>
        <small className="cut">{t('按回车打开节目单')} ↗</small>
      </>
    )
  }
  return (
    <>
      <small>{textCardLabel(track)}</small>
      <p>
        {track.noteText ? <RichCueText card={track} maxCharacters={TEXT_LENGTH} /> : t('按回车编辑提示内容')}
      </p>
    </>
  )
}
