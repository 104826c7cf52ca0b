import { type ReactNode, useState } from 'react'
import { EDITION, PROGRAM_NAME } from '#shared/text/product'
import './support-dialog.css'
import { Dialog } from '../controls/surfaces/dialog'
import type { FirstFocus } from '../controls/surfaces/dialog-focus'
import { Tabs } from '../controls/tabs'
import { isPointerInteraction } from '../keyboard/playback-focus'
import { CLASS, MARK, marked } from '../marks'
import { useUiPreferences } from '../preferences/store'
import { UiPreferencesControls } from '../preferences/ui-preferences-controls'
import { t } from '../text/i18n'

/** Opened with the pointer, the dialog itself has the focus: the playback keys go on working over it. */
const firstFocus: FirstFocus = (box) => {
  const byPointer = isPointerInteraction(box.ownerDocument)
  return { element: byPointer ? box : box.querySelector<HTMLElement>('button:enabled'), returns: !byPointer }
}

interface SupportDialogProps {
  onClose: () => void
  /** The settings of the monitor output; without them there is no such tab. */
  monitorSettings?: ReactNode
}

/** The function menu. */
export function SupportDialog({ onClose, monitorSettings }: SupportDialogProps) {
  useUiPreferences()
  const [active, setActive] = useState<'appearance' | 'monitor'>('appearance')
  return (
    <Dialog
      {...marked(MARK.playbackSettings)}
      className="settings"
      backdrop={CLASS.supportBackdrop}
      eyebrow={`${PROGRAM_NAME} ${EDITION}`.toUpperCase()}
      title={t('功能菜单')}
      firstFocus={firstFocus}
      onClose={onClose}
    >
      {monitorSettings && (
        <Tabs
          {...marked(MARK.settingsSubtabs)}
          label={t('通用设置分类')}
          name="general"
          tabs={[
            { id: 'appearance', title: t('界面显示') },
            { id: 'monitor', title: t('监听通道') },
          ]}
          active={active}
          onSelect={setActive}
        />
      )}
      <div
        className={CLASS.settingsPanels}
        {...(monitorSettings && {
          role: 'tabpanel',
          id: `general-panel-${active}`,
          'aria-labelledby': `general-tab-${active}`,
        })}
      >
        {active === 'monitor' ? monitorSettings : <Appearance />}
      </div>
    </Dialog>
  )
}

function Appearance() {
  return (
    <section>
      <h2>{t('语言与外观')}</h2>
      <UiPreferencesControls />
      <p className="note">{t('设置立即生效，并在下次启动时保留。')}</p>
    </section>
  )
}
