import { cueLabel } from '#shared/show/cards'
import { isAudioTrack } from '#shared/show/records'
import { Button } from '../../controls/button'
import { useDerived, usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { ProTimecodeOutputSettings } from './output-form'
import { ProTimecodeReceiveSettings } from './receive-form'
import './timecode-settings.css'

const DIRECTIONS = {
  receive: '接收 · 跟随外部时间码',
  send: '输出 · 驱动外部设备',
} as const

/** Where the operator joins other devices by timecode, in one direction at a time. */
export function ProTimecodeSettings() {
  useUiPreferences()
  const { control } = usePlayer()
  const { loaded, value } = useObservable(control.settings)
  const { timecodeEnabled: isOn, direction } = value
  const locked = useObservable(control.locked)
  return (
    <>
      <section>
        <div className="switch-row">
          <div>
            <h2>{t('时间码')}</h2>
            <p>{t('开启后可设置曲目时间码；接收跟随与输出仍需单独启用。')}</p>
          </div>
          <Button
            role="switch"
            aria-checked={isOn}
            label={t('时间码总开关')}
            pressed={undefined}
            disabled={!loaded}
            onClick={() => control.change({ timecodeEnabled: !isOn })}
          >
            {t(isOn ? '关闭时间码' : '开启时间码')}
          </Button>
        </div>
        {isOn && (
          // biome-ignore lint/a11y/useSemanticElements: two buttons, not a form
          <div role="group" aria-label={t('时间码方向')} className="segments timecode-directions">
            {(['receive', 'send'] as const).map((one) => (
              <Button
                key={one}
                pressed={direction === one}
                disabled={locked}
                onClick={() => control.change({ direction: one })}
              >
                {t(DIRECTIONS[one])}
              </Button>
            ))}
          </div>
        )}
      </section>
      {isOn && (direction === 'send' ? <ProTimecodeOutputSettings /> : <Receiving />)}
    </>
  )
}

function Receiving() {
  const { library, timecode } = usePlayer()
  const armed = useObservable(timecode.chase.trackId)
  const selected = useDerived((derived) => derived.readSelection().selected)
  const card = armed ? library.track(armed) : selected
  const name = card && isAudioTrack(card) ? cueLabel(card) : t('未选择')
  return (
    <>
      <ProTimecodeReceiveSettings />
      <p className="note">
        {t('跟随曲目：{0}。曲目 IN 对应设定起始时间码；跟随期间固定此曲目，停止按钮会解除跟随。', [name])}
      </p>
    </>
  )
}
