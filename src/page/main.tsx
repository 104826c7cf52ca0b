import { createRoot } from 'react-dom/client'
import type { DesktopBridge } from '#shared/bridge/table'
import { browserAudio, browserEnv } from './browser-env'
import { installIcons } from './controls/icon'
import { installKeyboard } from './keyboard/dispatcher'
import { installPlaybackFocusHandoff } from './keyboard/playback-focus'
import { watchFileDrags } from './media/import/file-drags'
import { createPlayer } from './player/player'
import { PlayerProvider } from './player/use-player'
import { getUiPreferences, setUiPreferences, subscribe } from './preferences/store'
import { MainWindow } from './shell/main-window'
import { RootLayout } from './shell/root-layout'
import { getWindowVisible, onWindowVisible } from './windows/window-visibility'

// What must outlive a failure of the drawing is made here, outside the tree.
const platform = window.ombrixDesktop?.platform ?? 'web'
installIcons(document)
installPlaybackFocusHandoff(document)

const player = createPlayer({
  audio: browserAudio(),
  env: browserEnv({
    preferences: { get: getUiPreferences, set: setUiPreferences, onChange: subscribe },
    visible: getWindowVisible,
    onVisible: onWindowVisible,
  }),
  // The desktop half puts all of its objects on the window, or none.
  desktop: window.ombrixDesktop ? (window as unknown as DesktopBridge) : undefined,
})
installKeyboard({
  page: document,
  commands: player.commands,
  platform,
  shortcuts: () => player.store.get().shortcuts,
  isSelected: (id) => player.store.get().selection.ids.includes(id),
})
watchFileDrags(window, player)
window.addEventListener('pagehide', () => player.dispose())

createRoot(document.getElementById('root')!).render(
  <RootLayout>
    <PlayerProvider player={player}>
      <MainWindow />
    </PlayerProvider>
  </RootLayout>,
)
