import { DeviceChoice } from '../../controls/device-choice'
import { usePlayer } from '../../player/use-player'
import { useObservable } from '../../use-observable'

/** The choice of the input, for control and received timecode alike. */
export function MidiDevice() {
  const { control } = usePlayer()
  return (
    <DeviceChoice
      title="MIDI 输入设备"
      none="自动选择第一个输入"
      value={useObservable(control.settings, ({ value }) => value.midiInputId)}
      devices={useObservable(control.inputs)}
      disabled={useObservable(control.locked)}
      onChoose={(midiInputId) => control.change({ midiInputId })}
      onRefresh={control.refresh}
    />
  )
}
