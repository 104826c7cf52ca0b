/*
 * Draws the tabs of the general settings and the panel of the one that is open. One table of
 * titles gives the tab names, their order and the GeneralTab type, and a second table gives each
 * tab its content. The caller holds the open tab and passes in what individual panels need.
 */
import type { ReactNode } from 'react'
import { Tabs } from '../controls/tabs'
import type { Feature } from '../features'
import { isPointerInteraction } from '../keyboard/playback-focus'
import { focusPlaybackSurface } from '../keyboard/playback-surface'
import { CLASS, MARK, marked } from '../marks'
import { t } from '../text/i18n'
import { AppearanceSettings } from './appearance/appearance'
import type { DiagnosticExports } from './help/diagnostics'
import { HelpSettings } from './help/help-panel'
import { PlaybackSettings } from './playback'
import { ShortcutSettings } from './shortcuts'
import { UtilitySettings } from './utilities'

const TITLES = {
  appearance: '界面显示',
  playback: '播放操作',
  utilities: '演出辅助',
  shortcuts: '快捷键',
  monitor: '监听通道',
  help: '帮助',
}
export type GeneralTab = keyof typeof TITLES

/**
 * Object.keys keeps the order in which TITLES is written, so moving a line there moves the tab.
 */
const TABS = Object.keys(TITLES) as GeneralTab[]

interface GeneralSettingsProps {
  active: GeneralTab
  onSelect: (tab: GeneralTab) => void
  features: readonly Feature[]
  /** The settings of the monitor output; without them there is no such tab. */
  monitorSettings: ReactNode
  exports: DiagnosticExports
}

export function GeneralSettings(props: GeneralSettingsProps) {
  const { active, onSelect, features, monitorSettings, exports } = props
  // Functions rather than elements, so that only the open tab's content is created; the Record
  // type makes a tab without content a compile error.
  const content: Record<GeneralTab, () => ReactNode> = {
    appearance: () => <AppearanceSettings features={features} />,
    playback: () => <PlaybackSettings />,
    utilities: () => <UtilitySettings />,
    shortcuts: () => <ShortcutSettings />,
    monitor: () => monitorSettings,
    help: () => <HelpSettings exports={exports} />,
  }
  // The key on the panel gives each tab a fresh div, so scroll position doesn't carry over from
  // one tab to the next.
  return (
    <>
      <Tabs
        {...marked(MARK.settingsSubtabs)}
        label={t('通用设置分类')}
        name="general"
        tabs={TABS.filter((id) => id !== 'monitor' || monitorSettings).map((id) => ({
          id,
          title: t(TITLES[id]),
        }))}
        active={active}
        onSelect={onSelect}
      />
      <div
        key={active}
        className={CLASS.settingsPanels}
        role="tabpanel"
        id={`general-panel-${active}`}
        aria-labelledby={`general-tab-${active}`}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
        tabIndex={0}
        onFocus={({ target, currentTarget }) => {
          // A click between the controls must not keep Space from playback.
          const page = currentTarget.ownerDocument
          // React's focus events bubble, so a control focused inside the panel also arrives here;
          // the target check leaves its focus alone.
          if (target === currentTarget && isPointerInteraction(page)) focusPlaybackSurface(target, page)
        }}
      >
        {content[active]()}
      </div>
    </>
  )
}
