import type { LossBehavior } from '#shared/control/config'
import { MidiDevice } from '../../control/settings/midi-device'
import { DeviceChoice } from '../../controls/device-choice'
import { ListChoice } from '../../controls/list-choice'
import { useFreshDevices, usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { ltcInputs } from '../output/devices'
import { DirectionForm } from './direction-form'
import { Amount, StartTimecode } from './form-parts'
import { LtcInputLevel } from './level-meter'

const PROTOCOL = {
  title: '时间码来源',
  field: 'source',
  labels: { mtc: 'MTC · MIDI 输入', ltc: 'LTC · 音频输入' },
} as const

const LOSSES: readonly { readonly value: LossBehavior; readonly label: string }[] = [
  { value: 'stop', label: '停止并回 IN（推荐）' },
  { value: 'pause', label: '暂停并保留位置' },
  { value: 'continue', label: '继续播放当前曲目' },
]

const TEXTS = { off: '开始跟随', busy: '连接输入…', on: '停止跟随' }

/** How a card follows timecode from outside. */
export function ProTimecodeReceiveSettings() {
  const { control, timecode } = usePlayer()
  const { chase } = timecode
  const config = useObservable(control.settings, ({ value }) => value)
  const state = useObservable(chase.state)
  const locked = useObservable(control.locked)
  const isLtc = config.source === 'ltc'
  return (
    <DirectionForm
      title="时间码跟随"
      hint="接收 LTC / MTC，控制当前选中曲目的位置与播放。"
      state={({ off: 'off', arming: 'busy', armed: 'on' } as const)[state]}
      texts={TEXTS}
      onPress={() => (state === 'armed' ? chase.disarm() : void chase.arm())}
      timecode={chase.label}
      rate={useObservable(chase.rate)}
      status={useObservable(chase.signal)}
      protocol={PROTOCOL}
      rateTitle={isLtc ? 'LTC 帧率（须与发送端一致）' : '起始时间码帧率（输入自动识别）'}
    >
      {isLtc ? <LtcSource locked={locked} /> : <MidiDevice />}
      <div className="timecode-fields">
        <StartTimecode
          title="曲目起始时间码"
          hint="此时间码对应选中曲目的 IN 点"
          field="offset"
          placeholder="00:00:00:00"
          disabled={locked}
        />
        <Amount
          title="位置补偿（毫秒）"
          hint="正值让播放位置向前补偿"
          value={config.latencyMs}
          lowest={-500}
          highest={500}
          emptied={0}
          disabled={locked}
          onChange={(latencyMs) => control.change({ latencyMs })}
        />
        <Amount
          title="掉码宽限（毫秒）"
          value={config.lossMs}
          lowest={250}
          highest={5000}
          step={50}
          emptied={1000}
          disabled={locked}
          onChange={(lossMs) => control.change({ lossMs })}
        />
        <ListChoice
          title="时间码丢失 / 停止时"
          value={config.lossBehavior}
          options={LOSSES.map(({ value, label }) => ({ value, label: t(label) }))}
          onChoose={(lossBehavior) =>
            control.change({ lossBehavior, stopOnLoss: lossBehavior !== 'continue' })
          }
        />
      </div>
      <p className="note">
        {t(
          '先选中曲目并设置起始时间码，再开始跟随；本次跟随会锁定这首曲目，位置为 IN 点加时间码经过时长。请使用 1× 速度并关闭循环。支持正向、单曲定位跟随；MTC 全帧消息只定位，运行的四分之一帧消息开始播放。支持时间码向前或向后跳转，连续倒放时间码会停止。掉码后仍保持跟随待命，信号恢复重新锁定。此版本不提供多曲目时间线或采样级锁相同步。',
        )}
      </p>
    </DirectionForm>
  )
}

function LtcSource({ locked }: { locked: boolean }) {
  useFreshDevices()
  const { control, outputs } = usePlayer()
  const { audioInputId, audioChannel } = useObservable(control.settings, ({ value }) => value)
  return (
    <>
      <DeviceChoice
        title="LTC 音频输入设备"
        none="系统默认输入"
        value={audioInputId}
        devices={ltcInputs(useObservable(outputs.records))}
        disabled={locked}
        onChoose={(id) => control.change({ audioInputId: id })}
        onRefresh={async () => {
          await outputs.refresh()
          control.tellError('')
        }}
      />
      <div className="timecode-fields">
        <Amount
          title="LTC 输入通道"
          value={audioChannel + 1}
          lowest={1}
          highest={32}
          emptied={1}
          disabled={locked}
          onChange={(channel) => control.change({ audioChannel: Math.trunc(channel) - 1 })}
        />
        <LtcInputLevel />
      </div>
      <p className="note">
        {t(
          '首次使用请允许麦克风访问，并将 LTC 接入独立声卡输入通道。输入只用于解码，不送到主输出。设备名称可能在首次授权后显示。',
        )}
      </p>
    </>
  )
}
