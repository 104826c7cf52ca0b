/*
 * Says in words what the transport is doing, which card it means and what follows. StageSummary
 * reads the derived transport once and hands it, or its card, down, while the hall line and the
 * next card read derived values of their own. The caption comes from a pure function of the
 * transport view, which also decides the icon. The hall's remaining time is written straight into
 * its element, and the rest changes by drawing again.
 */
import { useCallback, useRef } from 'react'
import { playbackSeconds } from '#shared/audio/playback-rate'
import { cueLabel } from '#shared/show/cards'
import { isAudioTrack, type Track } from '#shared/show/records'
import { formatTime } from '#shared/text/time'
import './stage-summary.css'
import { useTransportPosition } from '../audio/positions'
import { trackAudioLabels, useTransportAudioTrack } from '../audio/transport-audio'
import { Icon } from '../controls/icon'
import { CLASS, MARK, marked } from '../marks'
import type { TransportView } from '../player/core/derived'
import { useDerived, usePlayer } from '../player/use-player'
import { t } from '../text/i18n'
import { clockSeconds } from './wave/time-label'

interface StageState {
  mark: 'playing' | 'paused' | 'selected' | 'idle'
  /**
   * A text key: StageSummary passes it through t when drawing.
   */
  caption: string
  icon?: 'play' | 'pause' | 'monitor'
}

/** What the transport is doing, in one word. */
export function stageState({ track, stoppedPreview, playing, bus, standby }: TransportView): StageState {
  // The bus is asked before standby, so a standby card that plays on the monitor is called 正在监听.
  if (playing && bus === 'monitor') return { mark: 'playing', caption: '正在监听', icon: 'monitor' }
  if (playing) return { mark: 'playing', caption: standby ? '正在播放候场音乐' : '正在播放', icon: 'play' }
  // Once nothing plays, the bus no longer matters. A card with stoppedPreview set skips this
  // branch and ends as 已选音乐, without an icon.
  if (track && !stoppedPreview) {
    return { mark: 'paused', caption: standby ? '候场音乐已暂停' : '已暂停', icon: 'pause' }
  }
  return track ? { mark: 'selected', caption: '已选音乐' } : { mark: 'idle', caption: '待机中' }
}

/** Which card the transport means, and what comes next. */
export function StageSummary() {
  const { ops } = usePlayer()
  const transport = useDerived((derived) => derived.transport())
  const { track } = transport
  const { mark, caption, icon } = stageState(transport)
  // The sign for a failed card appears only in the selected state; while it plays or is paused the
  // state caption stands alone.
  const isBroken = mark === 'selected' && track?.status === 'error'
  return (
    <div className="stage-summary">
      <span className={`stage-state ${mark}`}>
        {icon && <Icon name={icon} />}
        <span className="cut">{t(caption)}</span>
      </span>
      {track ? (
        <button
          type="button"
          className={CLASS.stageLocate}
          title={`${cueLabel(track)}\n${t('定位到这首音乐')}`}
          {...marked(MARK.waveformControls, MARK.keyExempt)}
          onClick={ops.locateTransportTrack}
        >
          {isBroken && <Icon name="failed" />}
          {cueLabel(track)}
        </button>
      ) : (
        <span className={CLASS.stageLocate}>{t('请选择一首音乐')}</span>
      )}
      <Details transport={transport} />
      <HallLine shown={track} />
      <NextUp />
    </div>
  )
}

function Details({ transport: { track, deck } }: { transport: TransportView }) {
  const heard = useTransportAudioTrack(track, deck)
  if (!track || !isAudioTrack(track)) return null
  // Labels follow what the audio hook returns and fall back to the card; format and length below
  // are taken from the card itself.
  const adjusted = trackAudioLabels(heard ?? track, t)
  const length = formatTime(playbackSeconds(track.duration, track.playbackRate))
  const items = [
    adjusted.join(' · '),
    track.solo && t('独奏'),
    track.loop && t('循环'),
    `${track.format} · ${length}`,
  ].filter(Boolean)
  // With no adjustments the first item is an empty string, which the filter has removed, so the
  // line does not begin with a separator.
  const text = items.join(' · ')
  return (
    <span className={adjusted.length > 0 ? 'stage-detail adjusted cut' : 'stage-detail cut'} title={text}>
      {text}
    </span>
  )
}

/** What the hall hears and how long it lasts, while the transport shows another card. */
function HallLine({ shown }: { shown: Track | null }) {
  const heard = useDerived((derived) => derived.hall())
  // Two missing cards compare as undefined and undefined, which also gives null, so the line
  // appears only for a card in the hall that differs from the one shown.
  const track = heard?.id === shown?.id ? null : heard
  const rest = useRef<HTMLSpanElement>(null)
  // Keeps its identity until the card changes, so the position hook is not handed a new function
  // in each draw.
  const seconds = useCallback(
    (position: number) => clockSeconds(track, position, { remaining: true, precise: false }),
    [track],
  )
  useTransportPosition(
    track?.id,
    (remaining) => {
      // The span exists only while the line is drawn. Setting its text here avoids a React update
      // for each new position.
      if (rest.current) rest.current.textContent = `−${formatTime(remaining)}`
    },
    seconds,
  )
  return (
    track && (
      <span className="hall-line">
        <span>{t('主输出')}</span>
        <strong className="cut">{cueLabel(track)}</strong>
        <span className="figure" ref={rest} />
      </span>
    )
  )
}

const WITHOUT_TITLE = {
  end: '当前列表已到末尾',
  unready: '下一首尚未就绪',
  empty: '暂无可播放音乐',
  ready: '暂无可播放音乐',
}

function NextUp() {
  const { title, reason, state, broken } = useDerived((derived) => derived.nextCard())
  const name = title.trim()
  // Only a named card can be waiting; the fallback texts never get this note.
  const waits = name && state === 'unready' ? `（${t('待就绪')}）` : ''
  // A blank title counts as none. With title "  ", state end and a reason that yields no text,
  // this becomes 当前列表已到末尾.
  const text = name || t(reason) || t(WITHOUT_TITLE[state])
  return (
    <span
      className="next-up"
      data-state={broken ? 'broken' : state}
      title={`${t('下一首播放：')}${text}${waits}`}
    >
      {t('下一首播放：')}
      <strong>
        {broken && <Icon name="failed" />}
        <span className="cut">{text}</span>
        {waits}
      </strong>
    </span>
  )
}
