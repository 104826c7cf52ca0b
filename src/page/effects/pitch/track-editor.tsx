import { useState } from 'react'
import type { AudioTrack } from '#shared/show/records'
import { Badge } from '../../controls/badge'
import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { JobStatus } from '../../controls/job-status'
import { Slider } from '../../controls/slider'
import { MARK, marked } from '../../marks'
import { useGuards, usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import './track-editor.css'

interface TrackEditorProps {
  /** The primary selected card. */
  card: AudioTrack | undefined
}

/** Speed and pitch of one card. A pitch that isn't applied yet goes with the card it was meant for. */
export function ProTrackEditor({ card }: TrackEditorProps) {
  const { speedPitchEnabled } = useUiPreferences()
  if (!speedPitchEnabled) return null
  return <TrackEditorForm key={`${card?.id ?? 'none'}:${card?.pitchSemitones ?? 0}`} card={card} />
}

const MOST = 12

function TrackEditorForm({ card }: TrackEditorProps) {
  const { trackAudio } = usePlayer()
  const { busy, error, progress } = useObservable(trackAudio.state)
  const locked = useGuards((guards) => guards.sound())
  const saved = card?.pitchSemitones ?? 0
  const [pending, setPending] = useState(saved)
  const resting = !card || locked || busy
  const changed = pending !== saved
  const percent = Math.round((card?.playbackRate ?? 1) * 100)
  const keepsPitch = card?.preservePitch !== false
  const isOriginal = !card?.originalMediaId && (card?.playbackRate ?? 1) === 1 && keepsPitch

  return (
    <section className="track-editor" aria-label={t('单曲变速变调')} {...marked(MARK.keyExempt)}>
      <div className="row">
        <strong>{t('变速 / 变调')}</strong>
        <Badge>{t('仅当前歌曲')}</Badge>
      </div>

      <div className="row">
        <span className="grows">{t('播放速度')}</span>
        <output className="figure">{percent}%</output>
        <Button
          dense
          title={t('恢复 100% 速度')}
          disabled={resting || percent === 100}
          onClick={() => trackAudio.setRate(1)}
        >
          100%
        </Button>
      </div>
      <Slider
        aria-label={t('单曲播放速度')}
        min={50}
        max={200}
        step={1}
        value={percent}
        disabled={resting}
        onChange={(value) => trackAudio.setRate(value / 100)}
      />
      <div className="row wraps">
        <CheckBox
          aria-label={t('变速时保持音调')}
          checked={keepsPitch}
          disabled={resting}
          onChange={trackAudio.setPreservePitch}
        >
          {t('保持音调')}
        </CheckBox>
        <span className="note">{t(keepsPitch ? '音高保持不变' : '音高随速度变化')}</span>
      </div>

      <div className="row">
        <span className="grows">
          {t('升降调')} <Badge {...(changed && { kind: 'warn' })}>{t(changed ? '待应用' : '半音')}</Badge>
        </span>
        <div className="pitch-steps">
          <Button
            dense
            aria-label={t('降低一个半音')}
            disabled={resting || pending <= -MOST}
            onClick={() => setPending(pending - 1)}
          >
            −
          </Button>
          <output className="figure" aria-label={t('单曲半音')} data-changed={changed || undefined}>
            {pending > 0 && '+'}
            {pending}
          </output>
          <Button
            dense
            aria-label={t('升高一个半音')}
            disabled={resting || pending >= MOST}
            onClick={() => setPending(pending + 1)}
          >
            +
          </Button>
        </div>
      </div>
      <div className="row wraps">
        <Button
          look={changed ? 'primary' : 'plain'}
          disabled={resting || !changed}
          onClick={() => trackAudio.applyPitch(pending)}
        >
          {t('应用变调')}
        </Button>
        <Button look="quiet" disabled={resting || isOriginal} onClick={trackAudio.reset}>
          {t('恢复原始')}
        </Button>
      </div>

      <JobStatus
        busy={busy}
        progress={busy ? progress || '正在处理音频…' : ''}
        error={error}
        onCancel={trackAudio.cancel}
      />
      <details className="note">
        <summary>{t('变速与变调说明')}</summary>
        <p>
          {t(
            '关闭“保持音调”后，加快会升调，放慢会降调。升降调按整数半音生成独立副本，保持时长；原素材保留，可随时恢复。',
          )}
        </p>
      </details>
    </section>
  )
}
