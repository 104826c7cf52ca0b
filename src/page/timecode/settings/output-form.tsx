import { useState } from 'react'
import type { ProControlConfig } from '#shared/control/config'
import { CheckBox } from '../../controls/choice'
import { DeviceChoice } from '../../controls/device-choice'
import { usePlayer, usePlayerState } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { ltcOutputs } from '../output/devices'
import { programmeDevice } from '../output/route-check'
import { DirectionForm } from './direction-form'
import { Amount, StartTimecode } from './form-parts'

const PROTOCOL = {
  title: '输出格式',
  name: '时间码输出格式',
  field: 'sendSource',
  labels: { mtc: 'MTC · MIDI 输出', ltc: 'LTC · 独立音频输出' },
} as const

const TEXTS = { off: '启用输出', busy: '准备输出…', on: '关闭输出' }

/** How the leading card drives other devices. */
export function ProTimecodeOutputSettings() {
  const { control, timecode } = usePlayer()
  const { output } = timecode
  const config = useObservable(control.settings, ({ value }) => value)
  const state = useObservable(output.state)
  const locked = useObservable(control.locked)
  /** What the operator has confirmed; another line has to be confirmed again. */
  const [confirmed, setConfirmed] = useState<ProControlConfig | null>(null)
  const isConfirmed = confirmed !== null && ROUTE.every((field) => confirmed[field] === config[field])
  if (confirmed && !isConfirmed) setConfirmed(null)
  return (
    <DirectionForm
      title="时间码输出"
      hint="主播放曲目驱动外部设备，起始时间码对应曲目 IN 点。"
      state={({ off: 'off', starting: 'busy', on: 'on' } as const)[state]}
      texts={TEXTS}
      onPress={() => (state === 'on' ? output.stop() : void output.start(isConfirmed))}
      timecode={output.label}
      rate={config.fps}
      status={useObservable(output.status)}
      first={config.sendSource === 'ltc' && <MainOutputFirst />}
      protocol={PROTOCOL}
      rateTitle="输出帧率"
    >
      {config.sendSource === 'mtc' ? (
        <MtcLine locked={locked} />
      ) : (
        <>
          <LtcLine locked={locked} />
          <CheckBox
            checked={isConfirmed}
            disabled={locked}
            onChange={(checked) => setConfirmed(checked ? config : null)}
          >
            {t('已确认此设备与通道连接时间码接收端，未接入主音响或耳机。')}
          </CheckBox>
          <p className="note">
            {t(
              'LTC 是时间码音频信号，不能送入现场扬声器。本版要求与主播放音频使用不同输出设备；同声卡 3+ 通道暂不开放。设备断开、主路由改变或时钟更新中断时会静音并关闭输出。',
            )}
          </p>
        </>
      )}
      <StartTimecode
        title="输出起始时间码"
        hint="推荐 01:00:00:00；曲目 IN 对应此时间码，切换主播放曲目后从各自相对 IN 的位置计算。"
        field="outputOffset"
        placeholder="01:00:00:00"
        disabled={locked}
      />
      <p className="note">
        {t(
          '支持 1× 正向播放。暂停 / 停止时 LTC 静音，MTC 停止四分之一帧并发送定位；拖动进度会重新定位。接收与输出互斥，避免本机回送形成跟随反馈。LTC 使用音频样本时钟，macOS / Windows MTC 使用独立原生时钟，不预排待发时间码；与播放器间采用周期校正，尚不承诺采样级锁相或完整多时间线控制。',
        )}
      </p>
    </DirectionForm>
  )
}

/** Said as long as it isn't known on which device the programme plays: no field of this form can change that. */
function MainOutputFirst() {
  const records = useObservable(usePlayer().outputs.records)
  const programme = usePlayerState((state) => state.outputDeviceId)
  const isKnown = records.length === 0 || programmeDevice(records, programme) !== null
  return (
    !isKnown && (
      <p className="told error" role="status">
        {t('请先在窗口底部的“音频输出”中选择主输出设备：LTC 只能走另一台设备，而“系统默认输出”无法确认。')}
      </p>
    )
  )
}

/** What makes a line another one. */
const ROUTE = [
  'sendSource',
  'fps',
  'outputMidiId',
  'outputAudioId',
  'outputChannel',
  'outputLevelDb',
] as const

function MtcLine({ locked }: { locked: boolean }) {
  const { control, timecode } = usePlayer()
  const { midiOutputs, refresh } = timecode.devices
  return (
    <DeviceChoice
      title="MTC 输出设备"
      none="请选择输出设备"
      refresh="刷新设备"
      value={useObservable(control.settings, ({ value }) => value.outputMidiId)}
      devices={useObservable(midiOutputs)}
      disabled={locked}
      onChoose={(outputMidiId) => control.change({ outputMidiId })}
      onRefresh={refresh}
    />
  )
}

function LtcLine({ locked }: { locked: boolean }) {
  const { control, timecode, outputs } = usePlayer()
  const { outputAudioId, outputChannel, outputLevelDb } = useObservable(
    control.settings,
    ({ value }) => value,
  )
  return (
    <>
      <DeviceChoice
        title="独立 LTC 输出设备"
        name="LTC 输出设备"
        none="请选择与主音响分离的设备"
        refresh="刷新设备"
        value={outputAudioId}
        devices={ltcOutputs(useObservable(outputs.records))}
        disabled={locked}
        onChoose={(id) => control.change({ outputAudioId: id })}
        onRefresh={timecode.devices.refresh}
      />
      <div className="timecode-fields">
        <Amount
          title="LTC 输出通道"
          hint="0 = 未配置，必须明确选择 1–32"
          value={outputChannel}
          lowest={0}
          highest={32}
          emptied={0}
          disabled={locked}
          onChange={(channel) => control.change({ outputChannel: Math.trunc(channel) })}
        />
        <Amount
          title="LTC 电平（dBFS）"
          hint="默认 −18 dBFS，按接收设备调节"
          value={outputLevelDb}
          lowest={-30}
          highest={-6}
          emptied={-18}
          disabled={locked}
          onChange={(level) => control.change({ outputLevelDb: level })}
        />
      </div>
    </>
  )
}
