import { useState } from 'react'
import { Badge, StatusDot } from '../controls/badge'
import '../controls/button-groups.css'
import { Button } from '../controls/button'
import { ShortcutCaptureButton } from '../controls/capture-button'
import { CheckBox, Radio } from '../controls/choice'
import { NumberField, Select, TextField } from '../controls/field'
import { Icon } from '../controls/icon'
import { Knob } from '../controls/knob'
import { MenuSelect } from '../controls/menu-select'
import { Progress } from '../controls/progress'
import { ShortcutFeedback } from '../controls/shortcut-feedback'
import { Slider } from '../controls/slider'
import { Switch, SwitchRow } from '../controls/switch'
import { Tabs } from '../controls/tabs'
import { words } from './words'

export function Fields() {
  const [text, setText] = useState('')
  const [seconds, setSeconds] = useState(3)
  const [order, setOrder] = useState(3)
  const columns = [3, 4, 5, 6].map((value) => ({ value, label: String(value) }))
  const name = words('开场音乐', 'Opening Music')
  const none = () => {}
  return (
    <section className="block">
      <h2>{words('输入与选择', 'Fields and lists')}</h2>
      <div className="states four">
        <TextField value={text} onChange={setText} placeholder={words('搜索曲目…', 'Search tracks…')} />
        <TextField className="focused" value={name} onChange={none} />
        <TextField className="figure" invalid value="#12345" onChange={none} />
        <TextField disabled value={name} onChange={none} />
        <Select aria-label="1">
          <option>{words('当前分类', 'Current category')}</option>
          <option>{words('当前演出', 'Current show')}</option>
        </Select>
        <Select aria-label="2" disabled>
          <option>{words('当前演出', 'Current show')}</option>
        </Select>
        <MenuSelect ariaLabel="3" value={order} options={columns} onChange={setOrder} />
        <NumberField aria-label="4" min={0.1} max={30} step={0.1} value={seconds} onChange={setSeconds} />
      </div>
      <p className="row failure-note">
        <Icon name="failed" />
        <span>{words('请输入 6 位十六进制颜色', 'Enter a six-digit hex color')}</span>
      </p>
    </section>
  )
}

export function Choices() {
  const [on, setOn] = useState(true)
  const [checked, setChecked] = useState(true)
  const [place, setPlace] = useState(0)
  const [level, setLevel] = useState(30)
  const none = () => {}
  return (
    <section className="block">
      <h2>{words('开关、勾选与滑杆', 'Switches, boxes, sliders')}</h2>
      <SwitchRow
        title={words('启用精准时间', 'Enable Precise Time')}
        hint={words(
          '开启后，顶部播放时间与剩余时间显示到百分之一秒。',
          'Show playback and remaining time to a hundredth of a second.',
        )}
        on={on}
        onChange={setOn}
      />
      <div className="wrap">
        <Switch label="1" on={false} onChange={none} />
        <Switch label="2" on onChange={none} />
        <Switch label="3" on="mixed" onChange={none} />
        <Switch label="4" on disabled onChange={none} />
        <CheckBox checked={checked} onChange={setChecked}>
          {words('歌词', 'Lyrics')}
        </CheckBox>
        <CheckBox checked={false} onChange={none}>
          MIDI
        </CheckBox>
        <CheckBox disabled checked={false} onChange={none}>
          LTC / MTC
        </CheckBox>
        {[words('跳转音乐后方', 'After the source track'), words('分类末尾', 'End of the category')].map(
          (text, at) => (
            <Radio key={text} name="place" checked={place === at} onChoose={() => setPlace(at)}>
              {text}
            </Radio>
          ),
        )}
      </div>
      <div className="row">
        <Slider aria-label="5" value={level} onChange={setLevel} />
        <Slider aria-label="6" className="focused" value={60} onChange={none} />
        <Slider aria-label="7" disabled value={80} onChange={none} />
      </div>
    </section>
  )
}

export function Knobs() {
  const [gain, setGain] = useState(3)
  const [hertz, setHertz] = useState(500)
  const [mix, setMix] = useState(0)
  const amount = { defaultValue: 0, min: 0, max: 100, unit: '%' }
  return (
    <section className="block">
      <h2>{words('旋钮', 'Knobs')}</h2>
      <div className="knobs">
        <Knob
          {...{ label: words('低频', 'Low'), caption: words('增益', 'Gain'), unit: 'dB', step: 0.1 }}
          {...{ min: -12, max: 12, value: gain, defaultValue: 0, onChange: setGain }}
        />
        <Knob
          {...{ label: words('频率', 'Frequency'), caption: '12 dB/oct', unit: 'Hz', scale: 'log' }}
          {...{ min: 20, max: 20000, value: hertz, defaultValue: 500, onChange: setHertz }}
          color="var(--warn)"
        />
        <Knob {...amount} label={words('混合', 'Mix')} caption="DRY / WET" value={mix} onChange={setMix} />
        <Knob {...amount} label={words('温润', 'Warmth')} caption="100 %" value={100} onChange={() => {}} />
      </div>
    </section>
  )
}

export function Marks() {
  const [tab, setTab] = useState('display')
  const [view, setView] = useState('grid')
  const tabs = [
    { id: 'display', title: words('界面显示', 'Display') },
    { id: 'playback', title: words('播放操作', 'Playback Controls') },
    { id: 'utilities', title: words('演出辅助', 'Show utilities') },
    { id: 'shortcuts', title: words('快捷键', 'Shortcuts') },
  ]
  return (
    <section className="block">
      <h2>{words('标签页、标记与进度', 'Tabs, badges, progress')}</h2>
      <Tabs label="1" name="sheet" tabs={tabs} active={tab} onSelect={setTab} />
      <div className="wrap">
        <Badge>{words('独奏', 'SOLO')}</Badge>
        <Badge kind="warn">{words('播放中断', 'Playback interrupted')}</Badge>
        <Badge kind="danger">{words('文件异常', 'File error')}</Badge>
        <kbd>F5</kbd>
        <span className="row">
          <StatusDot /> {words('运行中', 'Running')}
        </span>
        <span className="row">
          <StatusDot on={false} /> {words('已关闭', 'Off')}
        </span>
        <span className="segments">
          {(['grid', 'list'] as const).map((name) => (
            <Button
              key={name}
              icon={name}
              label={name}
              pressed={view === name}
              onClick={() => setView(name)}
            />
          ))}
        </span>
      </div>
      <div className="wrap">
        {['Mod+KeyD', ''].map((value) => (
          <ShortcutCaptureButton key={value} label="1" platform="web" capturing={false} value={value} />
        ))}
        <ShortcutCaptureButton label="1" platform="web" capturing value="" />
        <ShortcutFeedback message="快捷键已更新" />
        <ShortcutFeedback message="无法识别此快捷键，请重新录入。" error />
      </div>
      <div className="row">
        <Progress value={64} />
        <span className="figure soft">64 / 100</span>
        <Progress />
      </div>
    </section>
  )
}
