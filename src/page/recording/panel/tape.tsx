import { type ReactNode, useRef } from 'react'
import type { RecordingTakeStatus } from '#shared/recording/records'
import { formatPlaybackTime, formatTime } from '#shared/text/time'
import { Button } from '../../controls/button'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import type { PreviewState } from '../preview'
import { isReady, isWorking, type Studio } from '../studio'
import { RecordingWave } from './recording-wave'
import { TrimWave, usePosition } from './trim-wave'

/** What the studio does now, in a word. */
export function modeText(take: RecordingTakeStatus | null, preview: PreviewState): string {
  if (take?.state === 'recording') return '录音中'
  if (take?.state === 'starting') return '正在打开通道'
  if (take?.state === 'stopping') return '正在保存录音'
  if (isReady(take)) return preview === 'playing' ? '正在预听' : '录音已完成'
  return '待录音'
}

export function usePreviewState({ preview }: Studio): PreviewState {
  const transport = useObservable(preview)
  return useObservable(transport?.state ?? RESTING)
}
const RESTING = { get: () => 'idle' as const, subscribe: () => () => {} }

export function LiveTime({ studio }: { studio: Studio }) {
  return <span className="figure">{formatTime(useObservable(studio.meter, ({ seconds }) => seconds))}</span>
}

const LiveWave = ({ studio }: { studio: Studio }) => (
  <RecordingWave live levels={useObservable(studio.meter, ({ peaks }) => peaks)} />
)

/** The recording as a tape: what happens to it, how long it is, and how it looks. */
export function Tape({ studio }: { studio: Studio }) {
  const take = useObservable(studio.state, (state) => state.take)
  const previewState = usePreviewState(studio)
  const ready = isReady(take)
  const turning = take?.state === 'recording' || previewState === 'playing'
  const rate = take?.rate ? `${take.rate / 1_000} kHz · 32-bit Float` : '32-bit Float · WAV'
  const length = take?.seconds ?? 0
  let clock: ReactNode = <span className="figure">{formatTime(length)}</span>
  if (ready) clock = <PreviewClock studio={studio} state={previewState} />
  else if (take?.state === 'recording') clock = <LiveTime studio={studio} />
  return (
    <div
      className="tape"
      data-turning={turning || undefined}
      data-recording={take?.state === 'recording' || undefined}
    >
      <Reel />
      <div className="tape-state">
        <span role="status">{t(modeText(take, previewState))}</span>
        <strong className="tape-clock">{clock}</strong>
        <span className="figure">
          {ready && `${t('总时长')} ${formatPlaybackTime(length, true)} · `}
          {rate}
        </span>
      </div>
      <Reel />
      {ready && take ? (
        <TrimWave studio={studio} take={take} />
      ) : take?.state === 'recording' ? (
        <LiveWave studio={studio} />
      ) : (
        <RecordingWave levels={take?.tail ?? []} live={isWorking(take)} />
      )}
    </div>
  )
}

function PreviewClock({ studio, state }: { studio: Studio; state: PreviewState }) {
  const time = useRef<HTMLSpanElement>(null)
  const editable = useObservable(studio.state, () => studio.canEdit())
  const active = state === 'playing' || state === 'pending'
  usePosition(studio, (seconds) => {
    if (time.current) time.current.textContent = formatPlaybackTime(seconds, true)
  })
  return (
    <>
      <Button
        className="round"
        icon={active ? 'pause' : 'play'}
        label={t(active ? '暂停录音片段' : '播放录音片段')}
        disabled={!editable}
        onClick={studio.togglePreview}
      />
      <span className="figure" ref={time} role="timer" aria-label={t('预听位置')} />
    </>
  )
}

const Reel = () => (
  <svg className="reel" viewBox="0 0 40 40" aria-hidden="true">
    <circle cx="20" cy="20" r="18.5" />
    <path d="M20 20V6M20 20 7.9 27M20 20l12.1 7" />
    <circle cx="20" cy="20" r="4" />
  </svg>
)
