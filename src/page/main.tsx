import { createRoot } from 'react-dom/client'
import './theme/tokens.css'
import './theme/ground.css'
import { installIcons } from './controls/icon'
import { AppShell } from './shell/app-shell'
import { RootLayout } from './shell/root-layout'

installIcons(document)

createRoot(document.getElementById('root')!).render(
  <RootLayout>
    <AppShell />
  </RootLayout>,
)
