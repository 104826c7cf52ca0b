import { Button } from '../../controls/button'
import { ListChoice } from '../../controls/list-choice'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'

/** The choice of the input, for control and received timecode alike. */
export function MidiDevice() {
  const { control } = usePlayer()
  const inputs = useObservable(control.inputs)
  const wanted = useObservable(control.settings, ({ value }) => value.midiInputId)
  const locked = useObservable(control.locked)
  const isThere = wanted === '' || inputs.some(({ id }) => id === wanted)
  const options = [
    { value: '', label: t('自动选择第一个输入') },
    ...inputs.map(({ id, name }) => ({ value: id, label: name === 'MIDI 输入' ? t(name) : name })),
    ...(isThere ? [] : [{ value: wanted, label: t('已保存设备（未连接）') }]),
  ]
  return (
    <div className="midi-device">
      <ListChoice
        title="MIDI 输入设备"
        value={wanted}
        options={options}
        disabled={locked}
        onChoose={(midiInputId) => control.change({ midiInputId })}
      />
      <Button onClick={() => void control.refresh()}>{t('刷新')}</Button>
    </div>
  )
}
