import { execFile } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Browser, Locator, Page } from 'playwright-core'
import { buildFolder, root } from '../../tools/places.mjs'
import { lookOn } from './onlooker'
import { type Running, start, until } from './processes'
import { openScreen, type Screen } from './screen'
import { type Output, openSoundServer, type Recording, type SoundOptions, type SoundServer } from './sound'

const run = promisify(execFile)

export interface AppOptions {
  /** Gives the player two outputs that can be heard with `heard`. */
  sound?: boolean | SoundOptions
  environment?: Record<string, string>
  /** Of the screen, such as "1600x1000". */
  screen?: string
}

/**
 * The built player, started for real: on a screen of its own, and in a data folder whose path has blanks and
 * Chinese characters. What a test does to it is what an operator can do.
 */
export class PlayerApp {
  /** Its data folder, which outlives a restart. */
  readonly folder: string
  #root: string
  #screen: Screen
  #sound: SoundServer | null
  #environment: Record<string, string>
  #process: Running | null = null
  #browser: Browser | null = null
  #page: Page | null = null

  private constructor(root: string, screen: Screen, sound: SoundServer | null, options: AppOptions) {
    this.#root = root
    this.folder = join(root, '演出 数据')
    this.#screen = screen
    this.#sound = sound
    this.#environment = options.environment ?? {}
  }

  /** Prepares everything around the player, without starting it. */
  static async prepare(options: AppOptions = {}): Promise<PlayerApp> {
    const root = await mkdtemp(join(tmpdir(), 'player-'))
    const [screen, sound] = await Promise.all([
      openScreen(options.screen),
      options.sound ? openSoundServer(options.sound === true ? {} : options.sound) : null,
    ])
    const app = new PlayerApp(root, screen, sound, options)
    await mkdir(app.folder)
    return app
  }

  static async open(options: AppOptions = {}): Promise<PlayerApp> {
    const app = await PlayerApp.prepare(options)
    try {
      await app.open()
    } catch (error) {
      await app.end()
      throw error
    }
    return app
  }

  /** Starts the player and waits for its page; also after `quit` or `kill`, in the same data folder. */
  async open(): Promise<void> {
    this.#process = this.launch()
    await this.connect()
    await this.page.waitForSelector('#root > *')
    // No hand is sooner: a page that is kept from loading sets out again, and may be closed without a question.
    await this.page.waitForLoadState()
  }

  get #profile(): string {
    return join(this.folder, 'browser')
  }

  /** Takes hold of the player's windows, also of those that it opens after its browser has died. */
  async connect(): Promise<void> {
    const ended = this.process.ended.then(() => {
      throw new Error(`The player ended at once.\n${this.process.output()}`)
    })
    const found = until('the page of the player', async () => {
      // One that brings no page in time is given up by the player for another.
      if (!this.#browser?.isConnected()) this.#browser = await lookOn(this.#profile)
      const pages = this.#browser.contexts()[0]!.pages()
      this.#page = pages.find((page) => page.url().startsWith('http://127.0.0.1:')) ?? null
      return this.#page
    })
    await Promise.race([found, ended])
  }

  /** Kills the browser under the running player, and takes hold of the window that follows. */
  async killBrowser(): Promise<void> {
    const profile = `--user-data-dir=${this.#profile}`
    const id = this.#left().find(({ line }) => line.includes(profile) && !line.includes('--type='))?.id
    process.kill(id!, 'SIGKILL')
    await this.letGo()
    await this.connect()
  }

  /** Kills the browser's own sound process, as a fault in a driver would. */
  async killSoundProcess(): Promise<void> {
    const mark = '--utility-sub-type=audio.mojom.AudioService'
    const id = this.#left().find(({ line }) => line.includes(mark))?.id
    process.kill(id!, 'SIGKILL')
  }

  /** Starts the program once more beside a running one, or where it can't open a window. */
  launch(environment: Record<string, string> = {}): Running {
    return this.#start(join(buildFolder, 'desktop/main.js'), { OMBRIX_TEST_PORT: '1', ...environment })
  }

  /** Starts it as users do: nobody can look at this one, and its keys and its sound are all there is. */
  startUnseen(): Running {
    return this.#start(join(root, 'tools/start.mjs'))
  }

  #start(script: string, environment: Record<string, string> = {}): Running {
    return start(process.execPath, [script], {
      env: {
        ...process.env,
        DISPLAY: this.#screen.display,
        ...this.#sound?.environment,
        HOME: this.#root,
        OMBRIX_USER_DATA_DIR: this.folder,
        ...this.#environment,
        ...environment,
      },
    })
  }

  /** The main window's page, for whatever has no verb of its own. */
  get page(): Page {
    if (!this.#page) throw new Error('The player is not open')
    return this.#page
  }

  /** Every page of the player, dialogs and further windows included. */
  get pages(): Page[] {
    return this.#browser?.contexts()[0]?.pages() ?? []
  }

  /** The player's own process. */
  get process(): Running {
    if (!this.#process) throw new Error('The player was not started')
    return this.#process
  }

  get environment(): Record<string, string> {
    return { DISPLAY: this.#screen.display }
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key)
  }

  /** Presses a key of the real keyboard. No window manager gives that to the window here. */
  async pressUnseen(key: string): Promise<void> {
    const window = ['search', '--sync', '--onlyvisible', '--name', 'Ombrixlive', 'windowfocus', '--sync']
    await run('xdotool', [...window, 'key', key], this.#onScreen)
  }

  /** Clicks what carries this text or accessible name. */
  async click(name: string): Promise<void> {
    await this.#named(name).click()
  }

  /** Plays a card of the library: a double click does, where the operator wants it so. */
  async fire(card: string): Promise<void> {
    await this.page.locator(`[data-track-id="${card}"]`).dblclick()
  }

  async sees(text: string): Promise<void> {
    await this.page.getByText(text).first().waitFor()
  }

  /** A window that is open or opens soon, by a text in it. */
  async window(text: string): Promise<Page> {
    let found: Page | undefined
    await until(`a window that says "${text}"`, async () => {
      for (const page of this.pages) {
        if (
          await page
            .getByText(text)
            .first()
            .isVisible()
            .catch(() => false)
        )
          found = page
      }
      return found
    })
    return found!
  }

  /** Records what an output plays during the next seconds. */
  heard(output: Output, seconds: number): Promise<Recording> {
    return this.sound.record(output, seconds)
  }

  get sound(): SoundServer {
    if (!this.#sound) throw new Error('Open the player with { sound: true } to hear it')
    return this.#sound
  }

  /** Waits until an output plays this pitch, a multiple of 10 Hz, or 0 for silence; a busy machine takes its time. */
  async hears(hertz: number, output: Output = 'main'): Promise<void> {
    const pitch = async () => {
      const recording = await this.heard(output, 0.3)
      return recording.level() < -80 ? 0 : Math.round(recording.pitch() / 10) * 10
    }
    await until(`${hertz} Hz from the output ${output}`, async () => (await pitch()) === hertz)
  }

  /** Minimises the main window. No window manager does it here, so the window gets its mark by hand. */
  async minimise(): Promise<void> {
    const title = await this.page.title()
    const id = (await this.screenWindows()).find((window) => window.title === title)?.id
    if (!id) throw new Error(`No window is called ${title}`)
    const mark = ['-f', '_NET_WM_STATE', '32a', '-set', '_NET_WM_STATE', '_NET_WM_STATE_HIDDEN']
    await run('xprop', ['-id', id, ...mark], this.#onScreen)
  }

  /** Every window that the screen has, also those of which no page knows. */
  async screenWindows(): Promise<{ id: string; title: string }[]> {
    const { stdout } = await run('xwininfo', ['-root', '-tree'], this.#onScreen)
    return [...stdout.matchAll(/(0x\w+) "(.*)": \(/g)].map(([, id, title]) => ({ id: id!, title: title! }))
  }

  get #onScreen() {
    return { env: { ...process.env, ...this.environment, LC_ALL: 'C.UTF-8' } }
  }

  /** Takes an output away, as when its cable is pulled. */
  async unplug(output: Output): Promise<void> {
    await this.#sound?.unplug(output)
  }

  /** The system's sound service ends and starts anew. */
  async restartSound(): Promise<void> {
    await this.#sound?.restart()
  }

  /** Presses a button in a small window and waits until it has closed: then the main window hears again. */
  async answer(text: string, button: string): Promise<void> {
    const dialog = await this.window(text)
    // The window may go before the click has quite ended.
    await dialog.click(button).catch(() => {})
    await until(`the window that says "${text}" to close`, () => dialog.isClosed())
  }

  /** Closes the window as the operator does, confirms, and waits until the program has ended. */
  async quit(): Promise<void> {
    await this.closeWindow()
    await this.answer('确认退出', '#confirm')
    await this.process.ended
    await this.letGo()
  }

  /** Presses the window's own close control. */
  async closeWindow(): Promise<void> {
    await this.page.close({ runBeforeUnload: true })
  }

  /** What still runs of this player, browser and tools included, as command lines. */
  async leftProcesses(): Promise<string[]> {
    return this.#left().map(({ line }) => line)
  }

  #left(): { id: number; line: string }[] {
    return processes().filter(({ line }) => line.includes(this.#root))
  }

  /** The process numbers of what the player has started with this in its command line. */
  async processes(part: string): Promise<number[]> {
    return processes()
      .filter(({ line }) => line.includes(part))
      .map(({ id }) => id)
  }

  /** Ends the program without any warning, as a power cut would. */
  async kill(): Promise<void> {
    await this.process.stop('SIGKILL')
    await this.letGo()
  }

  /** Ends everything and removes its files. */
  async end(): Promise<void> {
    await this.#process?.stop('SIGKILL')
    await this.letGo()
    // Parts of the browser outlive it for a moment, and would write into the folder that goes.
    await until('every process to end', () => {
      const left = this.#left()
      for (const { id } of left) kill(id)
      return left.length === 0
    })
    await Promise.all([this.#sound?.end(), this.#screen.end()])
    await rm(this.#root, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }

  /** Leaves the running player to itself, until `connect`. */
  async letGo(): Promise<void> {
    await this.#browser?.close().catch(() => {})
    this.#browser = null
    this.#page = null
  }

  #named(name: string): Locator {
    const { page } = this
    return page
      .getByRole('button', { name, exact: true })
      .or(page.getByText(name, { exact: true }))
      .first()
  }
}

function kill(id: number): void {
  try {
    process.kill(id, 'SIGKILL')
  } catch {
    // It has ended meanwhile.
  }
}

/** At once, since the kernel answers at once: to wait for each of them would take ten times as long. */
function processes(): { id: number; line: string }[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map((name) => ({ id: Number(name), line: commandLine(name) }))
}

function commandLine(id: string): string {
  try {
    return readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ')
  } catch {
    // It has just ended.
    return ''
  }
}
