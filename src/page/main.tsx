import { createRoot } from 'react-dom/client'
import './theme/tokens.css'
import './theme/ground.css'
import { installIcons } from './controls/icon'
import { installPlaybackFocusHandoff } from './keyboard/playback-focus'
import { MainWindow } from './shell/main-window'
import { RootLayout } from './shell/root-layout'

// What must outlive a failure of the drawing is made here, outside the tree.
installIcons(document)
installPlaybackFocusHandoff(document)

createRoot(document.getElementById('root')!).render(
  <RootLayout>
    <MainWindow />
  </RootLayout>,
)
