import { MIDI_VOLUME_MODES, SCROLL_STEPS, VOLUME_STEPS } from '#shared/control/knobs'
import { Button } from '../../controls/button'
import { ListChoice } from '../../controls/list-choice'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'

const SPEEDS = { 24: '慢', 48: '标准', 96: '快' } as const

const modes = (absolute?: string) =>
  MIDI_VOLUME_MODES.map(({ value, label }) => ({
    value,
    label: t((value === 'absolute' && absolute) || label),
  }))

export function VolumeOptions() {
  const { control } = usePlayer()
  const { bindings, volumeMode, volumeStep, volumeReverse } = useObservable(
    control.settings,
    ({ value }) => value,
  )
  // 14 bits are always a position.
  const isBend = bindings.some(({ action, kind }) => action === 'volume' && kind === 'pitchbend')
  return (
    <div className="midi-options">
      <ListChoice
        title="音量控制方式"
        name="MIDI 音量控制方式"
        value={isBend ? 'absolute' : volumeMode}
        options={modes()}
        disabled={isBend}
        onChoose={(mode) => control.change({ volumeMode: mode })}
      />
      <ListChoice
        title="旋钮每格"
        name="MIDI 旋钮步进"
        value={volumeStep}
        options={VOLUME_STEPS.map((value) => ({ value, label: `${value}%` }))}
        disabled={isBend || volumeMode === 'absolute'}
        onChoose={(step) => control.change({ volumeStep: step })}
      />
      <Direction
        name="MIDI 音量反向"
        reverse={volumeReverse}
        onChange={(reverse) => control.change({ volumeReverse: reverse })}
      />
      <p className="note">
        {t(
          isBend
            ? '已识别 14 位推杆：最低为 0%，最高为 100%，中间位置连续对应主音量。'
            : '推杆 / 有端点旋钮按位置控制 0–100% 音量；无限旋钮从当前音量逐格增减，步进只影响无限旋钮。请按硬件发送的数值选择协议，方向相反时开启反向。',
        )}
      </p>
    </div>
  )
}

export function ScrollOptions() {
  const { control } = usePlayer()
  const { scrollMode, scrollStep, scrollReverse } = useObservable(control.settings, ({ value }) => value)
  return (
    <div className="midi-options">
      <ListChoice
        title="滚动旋钮方式"
        name="MIDI 列表滚动方式"
        value={scrollMode}
        options={modes('有端点旋钮 · 按位移滚动')}
        onChoose={(mode) => control.change({ scrollMode: mode })}
      />
      <ListChoice
        title="滚动速度"
        name="MIDI 列表滚动速度"
        value={scrollStep}
        options={SCROLL_STEPS.map((value) => ({ value, label: t(SPEEDS[value]) }))}
        onChoose={(step) => control.change({ scrollStep: step })}
      />
      <Direction
        name="MIDI 列表滚动反向"
        reverse={scrollReverse}
        onChange={(reverse) => control.change({ scrollReverse: reverse })}
      />
      <p className="note">
        {t(
          '旋钮像鼠标滚轮一样上下滚动音乐列表，不改变选曲或播放。有端点旋钮先记录当前位置，再按转动距离滚动；无限旋钮可持续滚动。',
        )}
      </p>
    </div>
  )
}

interface DirectionProps {
  name: string
  reverse: boolean
  onChange: (reverse: boolean) => void
}

function Direction({ name, reverse, onChange }: DirectionProps) {
  return (
    <div className="list-choice">
      <span>{t('控制方向')}</span>
      <Button role="switch" aria-checked={reverse} label={t(name)} onClick={() => onChange(!reverse)}>
        {t(reverse ? '反向' : '正常')}
      </Button>
    </div>
  )
}
