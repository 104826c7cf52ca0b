import { useState } from 'react'
import type { ProControlConfig } from '#shared/control/config'
import type { AudioTrack, TrackTimecodePolicy } from '#shared/show/records'
import { parseTimecodeOffset } from '#shared/timecode/frames'
import { resolveTrackTimecode } from '#shared/timecode/policy'
import { rateText } from '#shared/timecode/rates'
import { Button } from '../../controls/button'
import { Select, TextField } from '../../controls/field'
import { MARK, marked } from '../../marks'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { withPlainSigns } from '../plain-signs'
import { HelpBubble } from './help-bubble'
import './track-timecode.css'

const MODES = {
  inherit: '沿用全局时间码',
  custom: '独立起始时间码',
  off: '不参与时间码',
} as const
type Mode = keyof typeof MODES

/** In the inspector while timecode is switched on: how the selected card takes part. */
export function TrackTimecode({ card }: { card: AudioTrack | undefined }) {
  const { control } = usePlayer()
  const config = useObservable(control.settings, ({ value }) => value)
  if (!config.timecodeEnabled || !card) return null
  const saved = card.timecode?.mode === 'custom' ? card.timecode.start : ''
  // A start that isn't saved yet belongs to this card alone.
  const key = [card.id, card.timecode?.mode, saved, config.outputOffset].join()
  return <ProTrackTimecodeSettings key={key} card={card} config={config} />
}

function ProTrackTimecodeSettings({ card, config }: { card: AudioTrack; config: ProControlConfig }) {
  useUiPreferences()
  const { ops, timecode } = usePlayer()
  const { fps, outputOffset } = config
  const { timecode: policy } = card
  const showLocked = usePlayerState((state) => state.showLocked)
  const guarded = useGuards((guards) => guards.sound())
  const runs = useObservable(timecode.busy)
  const disabled = showLocked || guarded || runs
  const mode: Mode = policy?.mode ?? 'inherit'
  const saved = policy?.mode === 'custom' ? policy.start : outputOffset
  // A stored show may lack it.
  const [start, setStart] = useState(saved ?? outputOffset)
  const typed = withPlainSigns(start)

  const isValid = parseTimecodeOffset(typed, fps) !== null
  const isUnsaved = mode === 'custom' && typed !== saved
  const isWrong =
    (mode === 'custom' && !isValid) || resolveTrackTimecode(policy, outputOffset, fps).error !== undefined

  const change = (next: TrackTimecodePolicy | undefined) => ops.patchTrack(card.id, { timecode: next })
  const choose = (next: Mode) => {
    if (next === 'inherit') change(undefined)
    else if (next === 'off') change({ mode: 'off' })
    else change({ mode: 'custom', start: isValid ? typed : '01:00:00:00' })
  }
  const save = () => {
    if (!disabled && isValid && isUnsaved) change({ mode: 'custom', start: typed })
  }

  return (
    <section className="track-timecode" aria-label={t('曲目时间码')} {...marked(MARK.keyExempt)}>
      <div className="row">
        <strong>{t('曲目时间码')}</strong>
        <HelpBubble label={t('曲目时间码说明')}>
          <p>{explanation(mode, config)}</p>
          <p>{t('接收始终跟随启用时选中的曲目，不按时间码自动切歌。')}</p>
        </HelpBubble>
      </div>
      <Select
        aria-label={t('曲目时间码')}
        value={mode}
        disabled={disabled}
        onChange={(event) => choose(event.target.value as Mode)}
      >
        {Object.entries(MODES).map(([value, label]) => (
          <option key={value} value={value}>
            {t(label)}
          </option>
        ))}
      </Select>
      {mode === 'custom' && (
        <div className="row">
          <TextField
            className="figure"
            aria-label={t('曲目 IN 对应时间码')}
            maxLength={11}
            placeholder="HH:MM:SS:FF"
            spellCheck={false}
            autoComplete="off"
            invalid={!isValid}
            value={start}
            disabled={disabled}
            onChange={setStart}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return
              event.stopPropagation()
              save()
            }}
          />
          <Button disabled={disabled || !isValid || !isUnsaved} onClick={save}>
            {t('保存')}
          </Button>
        </div>
      )}
      {isWrong && (
        <p className="card-error" role="alert">
          {t('请输入当前帧率下的有效时间码；29.97 DF 非十分钟的整分不能使用 00、01 帧。')}
        </p>
      )}
      {isUnsaved && isValid && <p className="note">{t('起点尚未保存。')}</p>}
      {disabled && <p className="note">{t('请先停止时间码运行并解除编辑锁定，再修改曲目时间码。')}</p>}
    </section>
  )
}

function explanation(mode: Mode, { fps, offset, outputOffset }: ProControlConfig): string {
  if (mode === 'off') return t('本曲不输出 MTC / LTC，也不能启用时间码跟随。')
  if (mode === 'inherit') return t('接收起点：{0} · 输出起点：{1}', [offset, outputOffset])
  return t('{0} · 从曲目 IN 开始计时；接收和输出使用同一起点。', [rateText(fps)])
}
