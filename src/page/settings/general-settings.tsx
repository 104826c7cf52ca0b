/*
 * Shows one panel of general settings, with tabs above it only when the caller passes monitor
 * settings. The open tab is the caller's state: a click leaves through onSelect and returns as
 * active.
 */
import type { ReactNode } from 'react'
import { Tabs } from '../controls/tabs'
import { CLASS, MARK, marked } from '../marks'
import { UiPreferencesControls } from '../preferences/ui-preferences-controls'
import { t } from '../text/i18n'

export type GeneralTab = 'appearance' | 'monitor'

interface GeneralSettingsProps {
  active: GeneralTab
  onSelect: (tab: GeneralTab) => void
  /** The settings of the monitor output; without them there is no such tab. */
  monitorSettings?: ReactNode
}

/**
 * Without monitorSettings the panel drops its tabpanel role, id and label too, since no tab is
 * there for aria-labelledby to name. The caller must then keep active on 'appearance'; 'monitor'
 * would give an empty panel.
 */
export function GeneralSettings({ active, onSelect, monitorSettings }: GeneralSettingsProps) {
  return (
    <>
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
          onSelect={onSelect}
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
    </>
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
