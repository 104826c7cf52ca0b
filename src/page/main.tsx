import { createRoot } from 'react-dom/client'
import type { DesktopBridge } from '#shared/bridge/table'
import { browserAudio, browserEnv, browserMidi } from './browser-env'
import { installIcons } from './controls/icon'
import { installKeyboard } from './keyboard/dispatcher'
import { installPlaybackFocusHandoff } from './keyboard/playback-focus'
import { watchFileDrags } from './media/import/file-drags'
import { PlayerProvider } from './player/use-player'
import { getUiPreferences, setUiPreferences, subscribe } from './preferences/store'
import { createProgram } from './program'
import { MainWindow } from './shell/main-window'
import { RootLayout } from './shell/root-layout'
import { getWindowVisible, onWindowVisible } from './windows/window-visibility'

// What must outlive a failure of the drawing is made here, outside the tree.
installIcons(document)
installPlaybackFocusHandoff(document)

const program = createProgram({
  audio: browserAudio(),
  midi: browserMidi,
  env: browserEnv({
    preferences: { get: getUiPreferences, set: setUiPreferences, onChange: subscribe },
    visible: getWindowVisible,
    onVisible: onWindowVisible,
  }),
  // The desktop half puts all of its objects on the window, or none.
  desktop: window.ombrixDesktop ? (window as unknown as DesktopBridge) : undefined,
})
const { commands, platform, store, scope } = program
installKeyboard({
  page: document,
  commands,
  platform,
  shortcuts: () => store.get().shortcuts,
  selectedIds: () => store.get().selection.ids,
})
watchFileDrags(window, program)
window.addEventListener('pagehide', () => scope.dispose())

createRoot(document.getElementById('root')!).render(
  <RootLayout>
    <PlayerProvider player={program}>
      <MainWindow />
    </PlayerProvider>
  </RootLayout>,
)
