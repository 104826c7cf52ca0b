import type { Listen, Preventable } from './events'

/**
 * The one contract between the player and the desktop platform that gives it windows.
 * Nothing outside this folder knows the platform.
 */
export interface DesktopHost {
  readonly info: HostInfo
  /** Where the system keeps things of this kind for the present user. */
  path(kind: PathKind): string
  readonly app: HostApp
  readonly windows: HostWindows
  readonly network: HostNetwork
  readonly bridge: HostBridge
  readonly dialogs: HostDialogs
  /** Sets the native application menu, or none; without effect where `info.features.menu` is false. */
  setMenu(menu: MenuEntry[] | null): void
  readonly power: HostPower
  readonly clipboard: {
    readText(): Promise<string>
    writeText(text: string): Promise<void>
  }
  /** Looks for the system's sound service anew. */
  renewSound(): Promise<void>
  /** Puts the threads that carry sound before others, where the platform doesn't; for every output that opens. */
  raiseSound(): Promise<void>
  /** The process that plays the program's sound, or has started the one that does; none without a window. */
  soundParent(): number | undefined
  /** Opens an address in the system's own browser; rejects when nothing could be started. */
  openExternal(address: string): Promise<void>
  /** The scheme in which the platform draws what it draws itself, and which pages see as preferred. */
  setColourScheme(scheme: 'light' | 'dark'): void
}

export interface HostInfo {
  /** False in a development run out of the source folder. */
  readonly packaged: boolean
  /** A tool follows the sources and starts what changed. */
  readonly developing: boolean
  readonly version: string
  /** `darwin`, `win32` or `linux`. */
  readonly platform: NodeJS.Platform
  readonly arch: string
  /** The release text of the operating system. */
  readonly systemRelease: string
  /** Names and versions of the runtime and of the web engine, for logs and diagnostics. */
  readonly runtime: string
  readonly engine: string
  /** Holds the folder of the built program. */
  readonly applicationFolder: string
  /** Holds what a packaged program brings along, such as FFmpeg. */
  readonly resourcesFolder: string
  /** The file of the program that runs, without links on the way, as the system's own lists name it. */
  readonly executable: string
  readonly features: {
    /** Can hide or colour a window's title bar; otherwise each window keeps the system's frame. */
    readonly titleBar: boolean
    /** Can show a native application menu. */
    readonly menu: boolean
    /** Has an icon that calls back a program without windows (`activate`); otherwise nobody could. */
    readonly callsBack: boolean
    /** Has one dialog for files and folders together. */
    readonly choosesBoth: boolean
  }
}

export type PathKind = 'appData' | 'desktop' | 'documents' | 'downloads' | 'home' | 'music' | 'temporary'

export interface HostApp {
  setName(name: string): void
  /** Where the platform keeps its own data, such as the page's storage. Call it before `lock`. */
  setUserData(folder: string): void
  /** True when no other instance runs on the same user data; else that one hears of this start. */
  lock(onSecondStart: () => void): Promise<boolean>
  /** Resolves once windows and dialogs can be opened; rejects in words when the platform is unusable. */
  ready(): Promise<void>
  /** Asks to quit: `beforeQuit`, then every window is closed, then `willQuit`, then the process ends. */
  quit(): void
  /** The program starts again after it has quit. */
  relaunchAfterQuit(): void
  readonly on: Listen<AppEvents>
}

export interface AppEvents {
  /** The operator called for the program while it ran, such as by its dock icon. */
  activate: undefined
  allWindowsClosed: undefined
  windowFocus: HostWindow
  /** The system or the user's session ends, and a quit follows: nobody is there to answer a question. */
  sessionEnds: undefined
  beforeQuit: Preventable
  /** Something went wrong that stops nothing, here or in a page; it belongs in the log. */
  problem: { message: string; error?: unknown }
  /** No window is left; a prevented quit can be asked for again later. */
  willQuit: Preventable
}

export interface HostWindows {
  /** Opens a window that waits for its first `load`; it counts as shown from `show` on. */
  open(options: WindowOptions): HostWindow
  /** Every window that is not destroyed, the newest last. */
  all(): HostWindow[]
}

export interface WindowLook {
  title: string
  width: number
  height: number
  minWidth: number
  minHeight: number
  /** Seen until the page has drawn. */
  background: string
  /** Default `system`. `hidden` and `overlay` only where `info.features.titleBar` is true. */
  titleBar?: 'system' | 'hidden' | 'overlay'
  /** Place of the window buttons in a hidden title bar on macOS. */
  windowButtons?: { x: number; y: number }
  titleBarColours?: TitleBarColours
  /** False for a window whose page draws its own title row; ignored without `features.titleBar`. */
  frame?: boolean
  /** Default true. */
  canEnterFullScreen?: boolean
  /** Escape leaves full screen and reaches no page. */
  escapeLeavesFullScreen?: boolean
  developerTools?: boolean
}

export interface WindowOptions extends WindowLook {
  /**
   * The page of the first `load`. The platform may set out for it while the window opens; whoever serves it keeps
   * it back until `release` is called, since the window's rules and its bridge have to stand before.
   */
  first: { address: string; release(): void }
  /** Runs in the top frame of each document before any script of the page. */
  bridge?: {
    /** The text of a built classic script; it finds its `PageLink` as the free variable `hostLink`. */
    script: string
    arguments: readonly string[]
  }
}

export interface TitleBarColours {
  background: string
  symbols: string
  height: number
}

/** Identifies one page; a window keeps it over reloads, and no two windows ever share it. */
export type PageId = number

export interface HostWindow {
  readonly id: number
  readonly page: PageId
  readonly destroyed: boolean
  /** Shown, even when minimised. */
  readonly visible: boolean
  readonly minimised: boolean
  readonly maximised: boolean
  readonly fullScreen: boolean
  readonly contentSize: { readonly width: number; readonly height: number }
  /** The present address of its page. */
  readonly address: string
  show(): void
  focus(): void
  hide(): void
  restore(): void
  minimise(): void
  maximise(): void
  unmaximise(): void
  setFullScreen(on: boolean): void
  /** Asks to close, as the window's own close control does: `close` can prevent it. */
  close(): void
  /** Closes without asking. */
  destroy(): void
  setBackground(colour: string): void
  setTitleBarColours(colours: TitleBarColours): void
  /** 1 is 100 percent. */
  setZoom(factor: number): void
  /** Resolves once the document has loaded or the window was closed meanwhile; rejects when it could not load. */
  load(address: string): Promise<void>
  /** Sends an event to the handlers that the page's bridge script has on this channel. */
  send(channel: string, ...args: unknown[]): void
  /** Presses and releases one key in the page, as if the operator had. */
  pressKey(key: 'Enter' | 'Space' | 'Escape'): void
  /** Decides which windows the page may open by itself; without a rule, none. */
  setOpenRule(rule: (request: OpenRequest) => WindowLook | null): void
  readonly on: Listen<WindowEvents>
}

export interface OpenRequest {
  address: string
  /** The name that the page gives the window. */
  frameName: string
}

export interface WindowEvents {
  /** The first frame of the first document is ready to be shown. */
  readyToShow: undefined
  close: Preventable
  closed: undefined
  show: undefined
  hide: undefined
  focus: undefined
  minimise: undefined
  restore: undefined
  maximise: undefined
  unmaximise: undefined
  resize: undefined
  fullScreen: boolean
  /** The top frame begins another document; moves within a document don't count. */
  documentStart: undefined
  loaded: undefined
  /** Code -3 stands for a load that was cancelled. */
  loadFailed: { code: number; description: string; address: string; topFrame: boolean }
  /** The process that runs the page has ended; `clean-exit` when it was meant to. */
  pageGone: { reason: string; exitCode: number }
  unresponsive: undefined
  /** A page or one of its frames wants to go to another address by itself. */
  navigate: Preventable & { readonly address: string; readonly topFrame: boolean }
  /** The page has opened a window that the open rule allowed. It closes with this one. */
  opened: { readonly window: HostWindow; readonly frameName: string }
}

export interface HostNetwork {
  /**
   * Decides the headers of each request that the windows send to http://127.0.0.1, on any port.
   * A rule that throws leaves the request as it was.
   */
  setHeaderRule(rule: (request: PageRequest) => Record<string, string>): void
  /** Without a rule, or when it throws, a page holds no permission. */
  setPermissionRule(rule: (request: PermissionRequest) => boolean): void
  /** Pages get no USB, HID, serial or Bluetooth device, and are not asked to choose one. */
  refuseDevices(): void
  /** Requests with cookies and a cache of their own, apart from every page and other session. */
  requester(sessionName: string): typeof fetch
  online(): boolean
}

export interface PageRequest {
  address: string
  method: string
  /** Names as the page sent them, in any case of letters. */
  headers: Readonly<Record<string, string>>
  /** None for a request that belongs to no page, such as an audio worklet's module. */
  page: PageId | null
}

export type Permission =
  'fullscreen' | 'speaker-selection' | 'midi' | 'midiSysex' | 'media' | 'window-management'

export interface PermissionRequest {
  permission: Permission | (string & {})
  page: PageId
  /** The asking address, when the platform knows it. */
  address?: string
  /** With `media`: true when the page asks for a camera. */
  video?: boolean
}

/** Who asks, as the platform knows it and not as the page says it. */
export interface Asker {
  page: PageId
  topFrame: boolean
  /** The address of the asking frame. */
  address: string
}

export interface HostBridge {
  /** Answers the requests of a channel. What it throws reaches the page as message text only. */
  handle(channel: string, handler: (asker: Asker, ...args: unknown[]) => unknown): void
  /** Hears the messages of a channel. */
  listen(channel: string, handler: (asker: Asker, ...args: unknown[]) => void): void
}

/** All asynchronous: a dialog that blocked this process would stop the server that feeds the music. */
export interface HostDialogs {
  /** The chosen paths; empty when dismissed. */
  open(options: OpenDialog): Promise<string[]>
  save(options: SaveDialog): Promise<string | null>
  /** The index of the pressed button; that of `cancel` when the box was closed. */
  message(options: MessageBox): Promise<number>
  /** Says why the program can't go on; works also when no window can be opened. */
  error(title: string, text: string): Promise<void>
  /** A small menu over a window; the index of the chosen item, or null. */
  choose(parent: HostWindow, items: readonly (string | null)[]): Promise<number | null>
  /**
   * A small window modal to its parent, with a document of the program's own that runs no script.
   * Answers the `id` of the pressed button, or null when it was closed or its parent went away.
   */
  document(options: DocumentDialog): Promise<string | null>
  /** A small window that tells how far some work is. It may be left; the work goes on then. */
  progress(options: ProgressBox): ShownProgress
  /** The colours of the boxes that the host draws itself; a platform with native boxes ignores them. */
  setColours(colours: DialogColours): void
}

export interface FileFilter {
  name: string
  /** Without their dot; `*` for all files. */
  extensions: readonly string[]
}

export interface OpenDialog {
  parent?: HostWindow
  title?: string
  /** Label of the confirming button, where the system lets a program name it. */
  button?: string
  defaultPath?: string
  /** `both` lets choose files and folders together where the system can, else files. */
  kind: 'files' | 'folders' | 'both'
  several?: boolean
  filters?: readonly FileFilter[]
  /** Takes the dialog away, as if it was dismissed. */
  signal?: AbortSignal
}

export interface SaveDialog {
  parent?: HostWindow
  title?: string
  button?: string
  defaultPath?: string
  filters?: readonly FileFilter[]
  /** Takes the dialog away, as if it was dismissed. */
  signal?: AbortSignal
}

export interface MessageBox {
  parent?: HostWindow
  kind: 'none' | 'info' | 'question' | 'warning' | 'error'
  title: string
  message: string
  detail?: string
  buttons: readonly string[]
  /** Index of the button that has the focus; default 0. */
  focused?: number
  /** Index answered when the box is closed; default the last button. */
  cancel?: number
  /** Takes the box away, which counts as closing it. */
  signal?: AbortSignal
}

export interface ProgressBox {
  title: string
  text: string
  /** Label of the one button. */
  cancel: string
  onCancel(): void
}

export interface ShownProgress {
  /** `part` is what is done, 0 to 1. */
  update(state: { text: string; part: number; cancellable: boolean }): void
  /** Resolves once the window is on its way out. */
  close(): Promise<void>
}

export interface DocumentDialog {
  parent: HostWindow
  title: string
  width: number
  height: number
  background: string
  /** A whole HTML document. Escape and closing answer null. */
  html: string
  /** The `id`s of the elements that answer when pressed. */
  buttons: readonly string[]
}

export interface DialogColours {
  paper: string
  ink: string
  detail: string
  label: string
  line: string
  button: string
  buttonInk: string
}

export type MenuEntry =
  | { role: MenuRole; label?: string }
  | { label: string; submenu: MenuEntry[] }
  | { label: string; run: () => void }
  | { separator: true }

export type MenuRole =
  | 'about'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'toggleFullScreen'
  | 'windowMenu'

export interface HostPower {
  readonly on: Listen<{ suspend: undefined; resume: undefined }>
  /** `display` keeps the screen on, `application` only keeps the computer from sleeping. */
  block(kind: 'display' | 'application'): PowerBlocker
}

export interface PowerBlocker {
  readonly active: boolean
  release(): void
}
