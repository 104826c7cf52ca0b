import type { Feature } from '../../features'
import { t } from '../../text/i18n'
import { PlaybackDisplaySettings } from '../playback-display'
import { UiPreferencesControls } from './ui-preferences-controls'
import './appearance.css'
import { FooterEntries } from './footer-entries'
import { PaletteSettings } from './palettes'
import { WorkspaceSettings } from './workspace'

/** How the window looks. */
export function AppearanceSettings({ features }: { features: readonly Feature[] }) {
  return (
    <>
      <section>
        <h2>{t('语言与外观')}</h2>
        <UiPreferencesControls />
        <p className="note">{t('设置立即生效，并在下次启动时保留。')}</p>
      </section>
      <WorkspaceSettings />
      <PaletteSettings />
      <PlaybackDisplaySettings />
      {features.length > 0 && <FooterEntries features={features} />}
    </>
  )
}
