import { memo, type ReactNode } from 'react'
import { UI_SCALE_VALUES } from '#shared/show/saved/saved-form'
import type { OutputDeviceOption } from '../../audio/outputs/devices'
import { Icon } from '../../controls/icon'
import { MenuSelect } from '../../controls/menu-select'
import { CLASS } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import './footer.css'

const SCALES = UI_SCALE_VALUES.map((value) => ({ value, label: `${value}%` }))
const SYSTEM_OUTPUT = { value: 'default', label: '系统默认输出' }

interface WorkspaceFooterProps {
  /** The row of features. */
  proControls?: ReactNode
  durationControl?: ReactNode
  showLocked: boolean
  outputDevices: readonly OutputDeviceOption[]
  outputDeviceId: string
  /** In percent. */
  uiScale: number
  onOutput: (deviceId: string) => void
  /** The outputs are about to be read. */
  onOutputs: () => void
  onUiScale: (percent: number) => void
}

/** Features on the left, and on the right what concerns the whole window. */
export const WorkspaceFooter = memo(function WorkspaceFooter(props: WorkspaceFooterProps) {
  useUiPreferences()
  const { outputDevices, outputDeviceId, uiScale } = props
  const devices = outputDevices.map(({ deviceId, label }) => ({ value: deviceId, label }))
  const chosen = devices.find(({ value }) => value === outputDeviceId)
  const hasSystem = devices.some(({ value }) => value === SYSTEM_OUTPUT.value)
  const outputs = (chosen && devices.length > 0) || hasSystem ? devices : [SYSTEM_OUTPUT, ...devices]
  return (
    <section className={CLASS.footer} aria-label={t('快捷操作与输出设置')}>
      {props.proControls}
      <span className="footer-space" />
      {props.durationControl}
      <span className="footer-choice" title={t(chosen?.label ?? '音频输出')}>
        <Icon name="speaker" />
        <span className="caption">{t('音频输出')}</span>
        <MenuSelect
          value={chosen?.value ?? SYSTEM_OUTPUT.value}
          options={outputs}
          ariaLabel={t('音频输出')}
          disabled={props.showLocked}
          onChange={props.onOutput}
          onOpen={props.onOutputs}
        />
      </span>
      <span className="footer-choice figure">
        <span className="caption">{t('界面缩放')}</span>
        <MenuSelect
          value={uiScale}
          options={SCALES}
          ariaLabel={t('界面缩放大小')}
          onChange={props.onUiScale}
        />
      </span>
    </section>
  )
})
