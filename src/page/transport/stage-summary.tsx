import { playbackSeconds } from '#shared/audio/playback-rate'
import { cueLabel } from '#shared/show/cards'
import { isAudioTrack } from '#shared/show/records'
import { formatTime } from '#shared/text/time'
import './stage-summary.css'
import { trackAudioLabels, useTransportAudioTrack } from '../audio/transport-audio'
import { Icon } from '../controls/icon'
import { CLASS, MARK, marked } from '../marks'
import type { TransportView } from '../player/core/derived'
import { useDerived, usePlayer } from '../player/use-player'
import { t } from '../text/i18n'

interface StageState {
  mark: 'playing' | 'paused' | 'selected' | 'idle'
  caption: string
  icon?: 'play' | 'pause' | 'monitor'
}

/** What the transport is doing, in one word. */
export function stageState({ track, stoppedPreview, playing, bus, standby }: TransportView): StageState {
  if (playing && bus === 'monitor') return { mark: 'playing', caption: '正在监听', icon: 'monitor' }
  if (playing) return { mark: 'playing', caption: standby ? '正在播放候场音乐' : '正在播放', icon: 'play' }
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
          {cueLabel(track)}
        </button>
      ) : (
        <span className={CLASS.stageLocate}>{t('请选择一首音乐')}</span>
      )}
      <Details transport={transport} />
      <NextUp />
    </div>
  )
}

function Details({ transport: { track, deck } }: { transport: TransportView }) {
  const heard = useTransportAudioTrack(track, deck)
  if (!track || !isAudioTrack(track)) return null
  const adjusted = trackAudioLabels(heard ?? track, t)
  const length = formatTime(playbackSeconds(track.duration, track.playbackRate))
  const items = [
    adjusted.join(' · '),
    track.solo && t('独奏'),
    track.loop && t('循环'),
    `${track.format} · ${length}`,
  ].filter(Boolean)
  const text = items.join(' · ')
  return (
    <span className={adjusted.length > 0 ? 'stage-detail adjusted cut' : 'stage-detail cut'} title={text}>
      {text}
    </span>
  )
}

const WITHOUT_TITLE = {
  end: '当前列表已到末尾',
  unready: '下一首尚未就绪',
  empty: '暂无可播放音乐',
  ready: '暂无可播放音乐',
}

function NextUp() {
  const { title, reason, state } = useDerived((derived) => derived.nextCard())
  const name = title.trim() || t(reason)
  const waits = name && state === 'unready' ? `（${t('待就绪')}）` : ''
  const text = name || t(WITHOUT_TITLE[state])
  return (
    <span className="next-up" data-state={state} title={`${t('下一首播放：')}${text}${waits}`}>
      {t('下一首播放：')}
      <strong>
        <span className="cut">{text}</span>
        {waits}
      </strong>
    </span>
  )
}
