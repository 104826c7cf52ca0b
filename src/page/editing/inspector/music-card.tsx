import { playbackSeconds } from '#shared/audio/playback-rate'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import { formatTime } from '#shared/text/time'
import { Button } from '../../controls/button'
import { ShortcutKeycap } from '../../controls/keycap'
import { Slider } from '../../controls/slider'
import { SwitchRow } from '../../controls/switch'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { t } from '../../text/i18n'
import { Waveform } from '../../waveform/waveform'
import { CARD_EDITORS, type CardEditor } from './card-editors'
import { type CardEdits, createCardEdits } from './card-edits'
import { CardTexts } from './card-texts'
import { ChannelCopy } from './channel-copy-section'
import { Heading } from './heading'
import type { Inspected } from './inspector'
import { TrackSampleRate } from './sample-rate'
import { agreementOf } from './several-cards'
import { CueTimeInput } from './time-field'

interface MusicCardProps extends Inspected {
  readonly card: AudioTrack | undefined
}

/** What every section needs. Without a card there are no edits, and all controls rest. */
export interface SectionProps {
  readonly card: AudioTrack | undefined
  readonly edits: CardEdits | undefined
  /** More than one card is selected, of whatever kind. */
  readonly several: boolean
  /** How many music cards a change reaches. */
  readonly count: number
  readonly agreement: ReturnType<typeof agreementOf>
  readonly disabled: boolean
}

/** The inspector's face for music, and for an empty selection. */
export function MusicCard({ card, cards, category, locked }: MusicCardProps) {
  const { ops } = usePlayer()
  const music = cards.filter(isAudioTrack)
  const section: SectionProps = {
    card,
    edits: card && createCardEdits(ops, card, cards),
    several: cards.length > 1,
    count: music.length,
    agreement: agreementOf(music),
    disabled: !card || locked,
  }
  const several =
    cards.length > 1 && t(music.length === cards.length ? '已选 {0} 首音乐' : '已选 {0} 项', [cards.length])
  return (
    <>
      <div className="panel-scroll">
        <Heading category={several ? undefined : category} count={cards.length} locked={locked}>
          {several || t('已选音乐')}
        </Heading>
        <Facts card={card} />
        <Editors list={CARD_EDITORS.afterFacts} card={card} />
        <CardTexts {...section} />
        <Range {...section} />
        <Switches {...section} />
        <Levels {...section} />
        <ChannelCopy {...section} />
        <Editors list={CARD_EDITORS.atEnd} card={card} />
        <p className="note">{t('单击选中当前音乐 · 拖动框选可批量设置')}</p>
      </div>
      <PlayNow card={card} />
    </>
  )
}

const STATUS = { ready: '就绪', checking: '正在检查', error: '素材异常' } as const

function Facts({ card }: { card: AudioTrack | undefined }) {
  return (
    <section>
      <h2 className="cut">{card ? card.title : t('选择一首音乐')}</h2>
      {card && (
        <p className="facts figure">
          {card.format && <span>{card.format}</span>}
          <span>{t(STATUS[card.status])}</span>
          <span>{formatTime(playbackSeconds(card.duration, card.playbackRate))}</span>
          <TrackSampleRate mediaId={card.compatibilityPlayback?.originalMediaId ?? card.mediaId} />
        </p>
      )}
      {card?.error && <p className="card-error">{t(card.error)}</p>}
    </section>
  )
}

function Editors({ list, card }: { list: readonly CardEditor[]; card: AudioTrack | undefined }) {
  return list.map((Editor) => <Editor key={Editor.name} card={card} />)
}

function PlayNow({ card }: { card: AudioTrack | undefined }) {
  const { ops, platform } = usePlayer()
  const shortcut = usePlayerState((state) => state.shortcuts.play)
  const locked = useGuards((guards) => guards.commands())
  return (
    <div className="panel-foot">
      <Button icon="play" disabled={locked || !card || !ops.canPlay(card)} onClick={ops.restartSelection}>
        {t('立即播放')} <ShortcutKeycap value={shortcut} platform={platform} />
      </Button>
    </div>
  )
}

function waveformNote(card: AudioTrack | undefined): string {
  if (!card) return '选择音乐后设置'
  if (card.waveform?.length || card.waveformDetail) return '实际波形'
  return card.waveform || card.status === 'error' ? '暂无波形预览' : '正在分析波形…'
}

const POINTS = [
  { side: 'in', label: '开始位置', slider: '播放开始位置', field: '手动输入开始分秒' },
  { side: 'out', label: '结束位置', slider: '播放结束位置', field: '手动输入结束分秒' },
] as const

function Range({ card, edits, disabled, several }: SectionProps) {
  const duration = card?.duration || 1
  const range = { in: card ? cueStart(card) : 0, out: card ? cueEnd(card) : 0 }
  const percent = (seconds: number) => (card?.duration ? (seconds / card.duration) * 100 : undefined)
  return (
    <section>
      <div className="row">
        <strong>{t(several ? '当前音乐播放范围' : '播放范围')}</strong>
        <Button
          look="quiet"
          dense
          disabled={disabled}
          onClick={() => edits?.updatePrimarySelected({ cueIn: 0, cueOut: card!.duration })}
        >
          {t('重置')}
        </Button>
      </div>
      <div className="range-preview">
        <Waveform
          peaks={card?.waveform}
          detail={card?.waveformDetail}
          resolution={512}
          cueInPercent={percent(range.in) ?? 0}
          cueOutPercent={percent(range.out) ?? 100}
          rangePreview
          label={t('可自定义播放范围的实际波形')}
        />
      </div>
      <p className="range-values figure">
        <span>IN {formatTime(range.in)}</span>
        <span>{t(waveformNote(card))}</span>
        <span>OUT {formatTime(range.out)}</span>
      </p>
      {POINTS.map(({ side, label, slider, field }) => (
        <div key={side} className="row">
          <span className="label">{t(label)}</span>
          <Slider
            aria-label={t(slider)}
            max={duration}
            step={0.1}
            value={card ? range[side] : { in: 0, out: duration }[side]}
            disabled={disabled}
            onChange={(seconds) => edits?.updateCueRange(side, seconds)}
          />
          <CueTimeInput
            key={card?.id}
            label={t(field)}
            seconds={range[side]}
            disabled={disabled}
            onCommit={(seconds) => edits?.updateCueRange(side, seconds)}
          />
        </div>
      ))}
    </section>
  )
}

function Switches({ edits, count, agreement, disabled }: SectionProps) {
  const hint = (single: string) => (count > 1 ? t('应用到已框选的 {0} 首音乐', [count]) : t(single))
  return (
    <section>
      <SwitchRow
        title={t('循环播放')}
        hint={hint('曲目结束后重新播放')}
        on={agreement.loop}
        disabled={disabled}
        onChange={(loop) => edits?.updateSelectedMusic({ loop })}
      />
      <SwitchRow
        title={t('独奏模式')}
        badge={t('默认')}
        hint={hint('播放时停止其他音乐')}
        on={agreement.solo}
        disabled={disabled}
        onChange={(solo) => edits?.updateSelectedMusic({ solo })}
      />
    </section>
  )
}

function Levels({ card, edits, count, agreement: { mixed }, disabled }: SectionProps) {
  const of = (label: string) => (count > 1 ? `${t(label)}${t(' · {0} 首', [count])}` : t(label))
  const fades = [
    { field: 'fadeIn', label: '淡入', name: '淡入时间' },
    { field: 'fadeOut', label: '淡出', name: '淡出时间' },
  ] as const
  const volume = card?.volumeRatio ?? 100
  return (
    <section className={count > 1 ? 'several' : undefined}>
      {fades.map(({ field, label, name }) => (
        <div key={field} className="row">
          <span className="label">{of(label)}</span>
          <Slider
            aria-label={t(name)}
            max={10}
            step={0.1}
            value={card?.[field] ?? 0}
            disabled={disabled}
            onChange={(seconds) => edits?.updateSelectedMusic({ [field]: seconds })}
          />
          <span className="value figure">
            {mixed[field] ? t('多值') : t('{0} 秒', [(card?.[field] ?? 0).toFixed(1)])}
          </span>
        </div>
      ))}
      <div className="row">
        <span className="label">{of('音量比例')}</span>
        <Slider
          aria-label={t('选中歌曲音量比例')}
          step={1}
          value={volume}
          disabled={disabled}
          onChange={(volumeRatio) => edits?.updateSelectedMusic({ volumeRatio })}
        />
        <span className="value figure">{mixed.volumeRatio ? t('多值') : `${Math.round(volume)}%`}</span>
      </div>
      <p className="note">{t(count > 1 ? '同步应用到全部已选音乐' : '逐轨混音增益，100% 为原始音量')}</p>
    </section>
  )
}
