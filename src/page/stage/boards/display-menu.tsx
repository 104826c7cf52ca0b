import type { RefObject } from 'react'
import { isUiTheme, UI_THEMES } from '#shared/preferences/ui-theme'
import type { MonitorDisplayFields } from '#shared/stage/monitor-display'
import { Button } from '../../controls/button'
import { Select } from '../../controls/field'
import { Slider } from '../../controls/slider'
import { Popover } from '../../controls/surfaces/popover'
import { Switch } from '../../controls/switch'
import { t } from '../../text/i18n'
import type { MonitorPreferences } from '../display-settings'
import type { BoardChoices, Choose, ClockKind } from './choices'

interface DisplayMenuProps {
  opener: RefObject<HTMLElement | null>
  choices: BoardChoices
  choose: Choose
  preferences: MonitorPreferences
  lyricsEnabled: boolean
  onPreferences: (fields: MonitorDisplayFields) => void
  onScale: () => void
  onClose: () => void
}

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
  const { opener, choices, choose, preferences, lyricsEnabled, onPreferences, onScale, onClose } = props
  return (
    <Popover className="board-display-menu" title={t('看板显示选项')} place={opener} onClose={onClose}>
      <p className="board-label">{t('仅此看板')}</p>
      <Button
        onClick={() => {
          onClose()
          onScale()
        }}
      >
        {`${t('界面缩放')} ${preferences.scale}% ↗`}
      </Button>
      {lyricsEnabled && (
        <div className="field-row">
          <span>{t('歌词字号')}</span>
          <Slider
            aria-label={t('歌词字号')}
            min={80}
            max={200}
            step={5}
            value={preferences.lyrics}
            onChange={(lyrics) => onPreferences({ lyrics })}
          />
          <output className="figure">{preferences.lyrics}%</output>
        </div>
      )}
      <div className="field-row">
        <span>{t('看板外观')}</span>
        <Select
          aria-label={t('看板外观')}
          value={choices.theme}
          onChange={({ target: { value } }) => {
            if (value === 'auto' || isUiTheme(value)) choose({ theme: value })
          }}
        >
          <option value="auto">{t('自动 · 跟随主窗口')}</option>
          {UI_THEMES.map(({ id, label }) => (
            <option key={id} value={id}>
              {t(label)}
            </option>
          ))}
        </Select>
      </div>
      <ClockChoice
        label="大字时间"
        value={choices.largeClock}
        onChange={(largeClock) => choose({ largeClock: largeClock as ClockKind })}
      />
      <ClockChoice
        label="小字时间"
        hideable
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

interface ClockChoiceProps {
  label: string
  hideable?: boolean
  value: BoardChoices['smallClock']
  onChange: (value: BoardChoices['smallClock']) => void
}

function ClockChoice({ label, hideable = false, value, onChange }: ClockChoiceProps) {
  return (
    <div className="field-row">
      <span>{t(label)}</span>
      <Select
        aria-label={t(label)}
        value={value}
        onChange={(event) => onChange(event.target.value as BoardChoices['smallClock'])}
      >
        {hideable && <option value="hidden">{t('关闭')}</option>}
        {CLOCKS.map(([kind, name]) => (
          <option key={kind} value={kind}>
            {t(name)}
          </option>
        ))}
      </Select>
    </div>
  )
}
