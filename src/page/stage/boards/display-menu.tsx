import type { RefObject } from 'react'
import { UI_THEMES } from '#shared/preferences/ui-theme'
import { Button } from '../../controls/button'
import { Select } from '../../controls/field'
import { Popover } from '../../controls/surfaces/popover'
import { Switch } from '../../controls/switch'
import { t } from '../../text/i18n'
import type { ChangeDisplay, MonitorPreferences } from '../display-settings'
import type { BoardChoices, Choose } from './choices'
import { ScaleSlider } from './scale-slider'

interface DisplayMenuProps {
  opener: RefObject<HTMLElement | null>
  choices: BoardChoices
  choose: Choose
  preferences: MonitorPreferences
  change: ChangeDisplay
  lyricsEnabled: boolean
  onScale: () => void
  onClose: () => void
}

const THEMES = [
  ['auto', '自动 · 跟随主窗口'],
  ...UI_THEMES.map(({ id, label }) => [id, label] as const),
] as const

const CLOCKS = [
  ['remaining', '剩余时间'],
  ['elapsed', '已播放'],
] as const

const SWITCHES = [
  ['cues', '显示提示卡'],
  ['spectrum', '输出频谱'],
  ['details', '综合信息'],
  ['meter', '右侧立体声电平'],
  ['precise', '精确时间（毫秒）'],
] as const

/** What this board shows, and how. */
export function DisplayMenu(props: DisplayMenuProps) {
  const { opener, choices, choose, preferences, change, lyricsEnabled, onScale, onClose } = props
  return (
    <Popover className="board-display-menu" title={t('看板显示选项')} place={opener} onClose={onClose}>
      <p className="board-label">{t('仅此看板')}</p>
      <Button onClick={onScale}>{`${t('界面缩放')} ${preferences.scale}% ↗`}</Button>
      {lyricsEnabled && (
        <div className="field-row">
          <span>{t('歌词字号')}</span>
          <ScaleSlider
            label="歌词字号"
            value={preferences.lyrics}
            onChange={(lyrics) => change({ lyrics })}
          />
          <output className="figure">{preferences.lyrics}%</output>
        </div>
      )}
      <Choice
        label="看板外观"
        options={THEMES}
        value={choices.theme}
        onChange={(theme) => choose({ theme })}
      />
      <Choice
        label="大字时间"
        options={CLOCKS}
        value={choices.largeClock}
        onChange={(largeClock) => choose({ largeClock })}
      />
      <Choice
        label="小字时间"
        options={[['hidden', '关闭'], ...CLOCKS]}
        value={choices.smallClock}
        onChange={(smallClock) => choose({ smallClock })}
      />
      {SWITCHES.map(([choice, label]) => (
        <div key={choice} className="field-row">
          <span>{t(label)}</span>
          <Switch label={t(label)} on={choices[choice]} onChange={(on) => choose({ [choice]: on })} />
        </div>
      ))}
    </Popover>
  )
}

interface ChoiceProps<Value extends string> {
  /** Source texts, as the names of the options are. */
  label: string
  options: readonly (readonly [Value, string])[]
  value: Value
  onChange: (value: Value) => void
}

function Choice<Value extends string>({ label, options, value, onChange }: ChoiceProps<Value>) {
  return (
    <div className="field-row">
      <span>{t(label)}</span>
      <Select aria-label={t(label)} value={value} onChange={(event) => onChange(event.target.value as Value)}>
        {options.map(([id, name]) => (
          <option key={id} value={id}>
            {t(name)}
          </option>
        ))}
      </Select>
    </div>
  )
}
