import { useEffect } from 'react'
import { MIDI_ACTIONS } from '#shared/control/actions'
import { StatusDot } from '../../controls/badge'
import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { BindingRow } from './binding-row'
import { ScrollOptions, VolumeOptions } from './knob-options'
import { MidiDevice } from './midi-device'
import './midi-settings.css'

const GROUPS = ['播放', '演出辅助', '连续控制'] as const

const OPTIONS = { volume: <VolumeOptions />, scrollList: <ScrollOptions /> } as const

/** Where the operator brings a MIDI device in, and teaches it what its controls do. */
export function ProMidiSettings() {
  useUiPreferences()
  const { control } = usePlayer()
  const loaded = useObservable(control.settings, (settings) => settings.loaded)
  const enabled = useObservable(control.enabled)
  const error = useObservable(control.error)
  // Whoever has left the page wants the next pad to play, not to be learned.
  useEffect(() => () => control.learn(null), [control])
  return (
    <>
      <section>
        <div className="switch-row">
          <div>
            <h2>{t('MIDI 控制')}</h2>
            <p>
              {t('用键盘、打击垫、推杆或旋钮控制演出。按键操作与快捷键一致，音量与列表滚动支持连续控制。')}
            </p>
          </div>
          <Button pressed={enabled} disabled={!loaded} onClick={() => void control.enable(!enabled)}>
            {t(enabled ? '关闭 MIDI 控制' : '开启 MIDI 控制')}
          </Button>
        </div>
        <MidiDevice />
        <Status enabled={enabled} />
        {error && (
          <p className="told error" role="alert">
            {t(error)}
          </p>
        )}
      </section>
      {GROUPS.map((group) => (
        <section key={group}>
          <h2>{t(group)}</h2>
          <ul className="midi-bindings">
            {MIDI_ACTIONS.filter((row) => row.group === group).map(({ action, label }) => (
              <BindingRow key={action} action={action} label={label} enabled={enabled}>
                {action in OPTIONS && OPTIONS[action as keyof typeof OPTIONS]}
              </BindingRow>
            ))}
          </ul>
        </section>
      ))}
      <section>
        <p className="note">
          {t(
            '先选择连续控制方式，再点“学习”操作硬件。主音量接受 CC 或 14 位推杆；列表滚动接受 CC 旋钮。其他动作使用 Note 按键或 CC（达到 64 触发，回落后可再次触发）。选中上 / 下一曲只移动选择；播放上 / 下一首会切歌。闪避使用演出辅助中的开关与音量设置。同一输入只绑定一个动作，新学习会顶替旧绑定。绑定会保存，重启后需手动开启控制。',
          )}
        </p>
      </section>
    </>
  )
}

/** What the device sends, as soon as it sends it: so one sees that it is the right one. */
function Status({ enabled }: { enabled: boolean }) {
  const { control } = usePlayer()
  const hasInput = useObservable(control.chosen, (chosen) => chosen !== null)
  const isSaved = useObservable(control.settings, ({ value }) => value.midiInputId !== '')
  const message = useObservable(control.lastMessage)
  const absent = isSaved ? '已保存设备（未连接）' : '未检测到 MIDI 输入设备'
  return (
    <p className="status-line figure" role="status">
      <StatusDot on={enabled && hasInput} />
      {t(!enabled ? 'MIDI 控制未开启' : hasInput ? message : absent)}
    </p>
  )
}
