import { type PageLink, refusalPrefix } from '#shared/host/page-link'
import { thrownText } from '#shared/text/failure-text'
import { Emitter, preventable } from './events'
import type {
  AppEvents,
  Asker,
  DesktopHost,
  HostInfo,
  HostWindow,
  MenuEntry,
  OpenRequest,
  PageRequest,
  PermissionRequest,
  PowerBlocker,
  WindowEvents,
  WindowLook,
  WindowOptions,
} from './host'

export type HostFacts = Partial<Omit<HostInfo, 'features'>> & { features?: Partial<HostInfo['features']> }

/** A window host without a desktop: it records what it is told and does what a test says. */
export function createFakeHost(facts: HostFacts = {}) {
  return new FakeHost(facts)
}

const unexpected = (message: string, error: unknown) => {
  throw new Error(message, { cause: error })
}

export class FakeHost {
  /** Every call that changes something, as its name and its arguments. */
  readonly calls: [name: string, ...args: unknown[]][] = []
  readonly app = new Emitter<AppEvents>(unexpected)
  readonly power = new Emitter<{ suspend: undefined; resume: undefined }>(unexpected)
  readonly windows: FakeWindow[] = []
  /** What the operator will choose in the next dialogs, one for each; without any, dialogs are dismissed. */
  readonly choices: unknown[] = []
  readonly host: DesktopHost
  locked = true
  online = true
  clipboard = ''
  menu: MenuEntry[] | null = null
  blockers: PowerBlocker[] = []
  secondStart: () => void = () => {}
  headerRule: (request: PageRequest) => Record<string, string> = (request) => ({ ...request.headers })
  permissionRule: (request: PermissionRequest) => boolean = () => false
  #handlers = new Map<string, (asker: Asker, ...args: unknown[]) => unknown>()
  #listeners = new Map<string, (asker: Asker, ...args: unknown[]) => void>()

  constructor({ features, ...facts }: HostFacts) {
    const record =
      (name: string) =>
      (...args: unknown[]) => {
        this.calls.push([name, ...args])
      }
    const choice = async <T>(name: string, options: unknown, dismissed: T): Promise<T> => {
      this.calls.push([name, options])
      return this.choices.length > 0 ? (this.choices.shift() as T) : dismissed
    }
    this.host = {
      info: {
        packaged: false,
        developing: false,
        version: '1.0.0',
        platform: 'linux',
        arch: 'x64',
        systemRelease: '6.1.0',
        runtime: 'test 1',
        engine: 'test 2',
        applicationFolder: '/app',
        resourcesFolder: '/app/resources',
        executable: '/app/player',
        features: { titleBar: false, menu: false, callsBack: false, choosesBoth: false, ...features },
        ...facts,
      },
      path: (kind) => `/home/operator/${kind}`,
      app: {
        setName: record('setName'),
        setUserData: record('setUserData'),
        lock: async (onSecondStart) => {
          this.secondStart = onSecondStart
          return this.locked
        },
        ready: async () => {},
        quit: record('quit'),
        relaunchAfterQuit: record('relaunchAfterQuit'),
        on: this.app.on,
      },
      windows: {
        open: (options) => this.open(options),
        all: () => this.windows.filter((window) => !window.destroyed),
      },
      network: {
        setHeaderRule: (rule) => {
          this.headerRule = rule
        },
        setPermissionRule: (rule) => {
          this.permissionRule = rule
        },
        refuseDevices: record('refuseDevices'),
        requester: () => async (input) => unexpected('No request expected', input) as never,
        online: () => this.online,
      },
      bridge: {
        handle: (channel, handler) => void this.#handlers.set(channel, handler),
        listen: (channel, handler) => void this.#listeners.set(channel, handler),
      },
      dialogs: {
        open: (options) => choice('open', options, [] as string[]),
        save: (options) => choice('save', options, null),
        message: (options) => choice('message', options, options.cancel ?? options.buttons.length - 1),
        error: async (title, text) => void this.calls.push(['error', title, text]),
        choose: (_parent, items) => choice('choose', items, null),
        document: (options) => choice('document', options, null),
        progress: (options) => {
          this.calls.push(['progress', options])
          return {
            update: record('progressUpdate'),
            close: async () => void this.calls.push(['progressClose']),
          }
        },
        setColours: record('setColours'),
      },
      setMenu: (menu) => {
        this.menu = menu
      },
      power: {
        on: this.power.on,
        block: (kind) => {
          this.calls.push(['block', kind])
          const blocker = {
            active: true,
            release() {
              blocker.active = false
            },
          }
          this.blockers.push(blocker)
          return blocker
        },
      },
      clipboard: {
        readText: async () => this.clipboard,
        writeText: async (text) => {
          this.clipboard = text
        },
      },
      renewSound: async () => void this.calls.push(['renewSound']),
      raiseSound: async () => void this.calls.push(['raiseSound']),
      soundParent: () => 4_321,
      openExternal: async (address) => void this.calls.push(['openExternal', address]),
      setColourScheme: record('setColourScheme'),
    }
  }

  open(options: WindowLook | WindowOptions): FakeWindow {
    const window = new FakeWindow(this.windows.length + 1, options, this.calls)
    this.windows.push(window)
    return window
  }

  /** A request of the window's page; rejects with the very error of the handler. */
  async ask(asker: HostWindow | Asker, channel: string, ...args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`Nobody answers "${channel}"`)
    return handler(askerOf(asker), ...args)
  }

  /** A one-way message of the window's page. */
  tell(asker: HostWindow | Asker, channel: string, ...args: unknown[]): void {
    this.#listeners.get(channel)?.(askerOf(asker), ...args)
  }

  /** The page's end of the bridge: everything crosses as a copy of plain data, as in a real window. */
  link(window: FakeWindow, files: ReadonlyMap<object, string> = new Map()): PageLink {
    const copy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)))
    return {
      platform: this.host.info.platform,
      arch: this.host.info.arch,
      arguments: 'bridge' in window.options ? (window.options.bridge?.arguments ?? []) : [],
      request: async (channel, ...args) => {
        try {
          return copy(await this.ask(window, channel, ...args.map(copy)))
        } catch (error) {
          throw new Error(refusalPrefix(channel) + thrownText(error))
        }
      },
      message: (channel, ...args) => this.tell(window, channel, ...args.map(copy)),
      on: (channel, handler) => window.receive(channel, (...args) => handler(...args.map(copy))),
      pathsOf: async (chosen) => chosen.map((file) => files.get(file) ?? ''),
    }
  }
}

const askerOf = (asker: HostWindow | Asker): Asker =>
  'topFrame' in asker ? asker : { page: asker.page, topFrame: true, address: asker.address }

/** A window that does at once what it is told, and tells so as a real one does. */
export class FakeWindow implements HostWindow {
  readonly page: number
  readonly events = new Emitter<WindowEvents>(unexpected)
  readonly on = this.events.on
  /** What was sent to its page, as the channel and the arguments. */
  readonly sent: [channel: string, ...args: unknown[]][] = []
  destroyed = false
  visible = false
  minimised = false
  maximised = false
  fullScreen = false
  contentSize: { width: number; height: number }
  address = ''
  zoom = 1
  /** Set it to make loads fail. */
  loadError: Error | null = null
  #openRule: (request: OpenRequest) => WindowLook | null = () => null
  #receivers: [channel: string, handler: (...args: unknown[]) => void][] = []

  constructor(
    readonly id: number,
    readonly options: WindowLook | WindowOptions,
    private readonly calls: FakeHost['calls'],
  ) {
    this.page = 100 + id
    this.contentSize = { width: options.width, height: options.height }
  }

  show(): void {
    this.visible = true
    this.events.emit('show')
  }
  hide(): void {
    this.visible = false
    this.events.emit('hide')
  }
  focus(): void {
    this.events.emit('focus')
  }
  minimise(): void {
    this.minimised = true
    this.events.emit('minimise')
  }
  restore(): void {
    this.minimised = false
    this.events.emit('restore')
  }
  maximise(): void {
    this.maximised = true
    this.events.emit('maximise')
  }
  unmaximise(): void {
    this.maximised = false
    this.events.emit('unmaximise')
  }
  setFullScreen(on: boolean): void {
    this.fullScreen = on
    this.events.emit('fullScreen', on)
  }
  close(): void {
    const event = preventable()
    this.events.emit('close', event)
    if (!event.prevented) this.destroy()
  }
  destroy(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.visible = false
    this.events.emit('closed')
  }
  setBackground(colour: string): void {
    this.calls.push(['setBackground', this.id, colour])
  }
  setTitleBarColours(colours: object): void {
    this.calls.push(['setTitleBarColours', this.id, colours])
  }
  setZoom(factor: number): void {
    this.zoom = factor
    this.calls.push(['setZoom', this.id, factor])
  }
  async load(address: string): Promise<void> {
    this.events.emit('documentStart')
    this.address = address
    if (this.loadError) throw this.loadError
    this.events.emit('loaded')
    this.events.emit('readyToShow')
  }
  send(channel: string, ...args: unknown[]): void {
    if (this.destroyed) throw new Error('The window is destroyed')
    this.sent.push([channel, ...args])
    for (const [name, handler] of [...this.#receivers]) if (name === channel) handler(...args)
  }
  /** Hears what is sent to the page. */
  receive(channel: string, handler: (...args: unknown[]) => void): () => void {
    const receiver: [string, typeof handler] = [channel, handler]
    this.#receivers.push(receiver)
    return () => {
      this.#receivers = this.#receivers.filter((other) => other !== receiver)
    }
  }
  pressKey(key: string): void {
    this.calls.push(['pressKey', this.id, key])
  }
  setOpenRule(rule: (request: OpenRequest) => WindowLook | null): void {
    this.#openRule = rule
  }
  /** The page asks for a window: null when the rule refuses it. */
  openFromPage(host: FakeHost, request: OpenRequest): FakeWindow | null {
    const look = this.#openRule(request)
    if (!look) return null
    const window = host.open(look)
    window.address = request.address
    this.on('closed', () => window.destroy())
    this.events.emit('opened', { window, frameName: request.frameName })
    return window
  }
}
