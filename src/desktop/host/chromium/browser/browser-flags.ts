export interface BrowserLaunch {
  profile: string
  /** The first address; the window is an application window, without tabs and address bar. */
  address: string
  width: number
  height: number
  /** Root may run a browser without its sandbox only. */
  asRoot: boolean
  /** Opens a debugging port on loopback, for whole-application tests. */
  testPort: boolean
  /** The scheme of the program at this start: it decides what an empty window looks like. */
  scheme: 'light' | 'dark'
}

/** What a quiet program window needs, and what a show needs: sound at once and timers that never slow down. */
export function browserFlags(launch: BrowserLaunch): string[] {
  return [
    '--remote-debugging-pipe',
    ...(launch.scheme === 'dark' && process.platform !== 'linux' ? ['--force-dark-mode'] : []),
    ...(launch.testPort ? ['--remote-debugging-port=0'] : []),
    `--user-data-dir=${launch.profile}`,
    `--app=${launch.address}`,
    `--window-size=${launch.width},${launch.height}`,
    '--class=ombrixlive',
    '--autoplay-policy=no-user-gesture-required',
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    `--disable-features=${REFUSED_FEATURES.join()}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    // What a power cut has damaged of the profile, the browser makes anew; its boxes would lie over the show.
    '--noerrdialogs',
    '--disable-sync',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-domain-reliability',
    '--disable-breakpad',
    '--disable-extensions',
    '--disable-quic',
    '--no-pings',
    '--disable-popup-blocking',
    // Chrome in an administrator's terminal, and Edge, would start anew on Windows and leave the debugging pipe behind.
    '--do-not-de-elevate',
    '--edge-skip-compat-layer-relaunch',
    '--overscroll-history-navigation=0',
    // Nothing of value is stored in the profile, so that no keyring needs to be opened for it.
    '--password-store=basic',
    '--use-mock-keychain',
    ...(launch.asRoot ? ['--no-sandbox', '--test-type'] : []),
  ]
}

const REFUSED_FEATURES = [
  // The keyboard's media keys belong to the player's own key rules.
  'HardwareMediaKeyHandling',
  'MediaRouter',
]
