import { t } from '../text/i18n'
import { Button } from './button'
import { ListChoice } from './list-choice'

/** Names that the program gives to nameless devices; all others stay as their makers wrote them. */
const GIVEN_NAME = /^(MIDI 输[入出]|音频输[入出] \d+(（需授权显示名称）)?)$/

interface DeviceChoiceProps {
  /** Source texts, as the next two. */
  title: string
  name?: string
  /** What stands for no choice. */
  none: string
  refresh?: string
  /** The identifier of the chosen one, or nothing. */
  value: string
  devices: readonly { readonly id: string; readonly name: string }[]
  disabled: boolean
  onChoose: (id: string) => void
  onRefresh: () => Promise<void>
}

/** A device out of those that are connected. One that was saved stays chosen while it is away. */
export function DeviceChoice(props: DeviceChoiceProps) {
  const { title, name, none, refresh = '刷新', value, devices, disabled, onChoose, onRefresh } = props
  const isThere = value === '' || devices.some(({ id }) => id === value)
  const options = [
    { value: '', label: t(none) },
    ...devices.map((device) => ({
      value: device.id,
      label: GIVEN_NAME.test(device.name) ? t(device.name) : device.name,
    })),
    ...(isThere ? [] : [{ value, label: t('已保存设备（未连接）') }]),
  ]
  return (
    <div className="device-choice">
      <ListChoice
        title={title}
        {...(name && { name })}
        value={value}
        options={options}
        disabled={disabled}
        onChoose={onChoose}
      />
      <Button onClick={() => void onRefresh()}>{t(refresh)}</Button>
    </div>
  )
}
