import { useState } from 'react'
import '../controls/place.css'
import { Icon } from '../controls/icon'
import { useUiPreferences } from '../preferences/store'
import { SupportDialog } from '../settings/support-dialog'
import { useStartupMessage } from '../settings/use-startup-message'
import { t } from '../text/i18n'
import { AppShell } from './app-shell'
import { Header } from './header'
import { PanelErrorBoundary } from './panel-error-boundary'
import { StartupSplash } from './startup-splash'

const platform = window.ombrixDesktop?.platform ?? 'web'

export function MainWindow() {
  useUiPreferences()
  const { splash } = useStartupMessage(true)
  const [menuOpen, setMenuOpen] = useState(false)
  const closeMenu = () => setMenuOpen(false)
  return (
    <>
      {splash && <StartupSplash />}
      <AppShell platform={platform} covered={splash}>
        {menuOpen && (
          <PanelErrorBoundary name="设置" className="over-window" onDismiss={closeMenu}>
            <SupportDialog onClose={closeMenu} />
          </PanelErrorBoundary>
        )}
        <PanelErrorBoundary name="顶栏">
          <Header showStatus="演出就绪" platform={platform} />
        </PanelErrorBoundary>
        <div className="workspace">
          <nav className="sidebar">
            <div className="panel-scroll" />
            <div className="panel-foot">
              <button type="button" className="place" onClick={() => setMenuOpen(true)}>
                <Icon name="settings" />
                <span className="cut">{t('功能菜单')}</span>
                <Icon name="right" className="icon count" />
              </button>
            </div>
          </nav>
        </div>
      </AppShell>
    </>
  )
}
