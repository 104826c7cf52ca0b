import { findOnPath } from '../../../system/find-program.mjs'
import { t } from '../../../text/localization'
import type {
  DialogColours,
  HostDialogs,
  HostWindow,
  MessageBox,
  OpenDialog,
  ProgressBox,
  SaveDialog,
  ShownProgress,
} from '../../host'
import type { Session } from '../browser/connection'
import { chooseFiles, choosePlace, placeChooser, type SystemDialog } from './choose-files'
import type { DialogWindows, ModalParent } from './dialog-window'
import { showErrorBox } from './error-box'
import { filesChooser } from './linux-dialogs'
import { buttonId, messagePage, PLAIN_COLOURS } from './message-box'

const WIDTH = 480
const FIRST_HEIGHT = 240
const MENU_WIDTH = 320

export class Dialogs implements HostDialogs {
  #windows: DialogWindows
  /** Some window whose page can bring up the browser's dialog for files. */
  #anyWindow: () => ModalParent | undefined
  #colours: DialogColours = PLAIN_COLOURS

  constructor(windows: DialogWindows, anyWindow: () => ModalParent | undefined) {
    this.#windows = windows
    this.#anyWindow = anyWindow
  }

  setColours(colours: DialogColours): void {
    this.#colours = colours
  }

  async open(options: OpenDialog): Promise<string[]> {
    if (options.kind === 'folders') {
      const folder = await this.#choosePlace('folder', options)
      return folder === null ? [] : [folder]
    }
    const chooser = filesChooser(process.platform, options, findOnPath)
    if (chooser) return (await this.#ask(chooser, options))?.split('\n') ?? []
    const window = (options.parent as ModalParent | undefined) ?? this.#anyWindow()
    if (!window) return []
    const chosen = chooseFiles(await window.session(), options)
    // The browser's dialog can't be taken away: it stays, and what is chosen there counts for nothing.
    return Promise.race([chosen, dismissedBy(options.signal)])
  }

  save(options: SaveDialog): Promise<string | null> {
    return this.#choosePlace('save', options)
  }

  async message(options: MessageBox): Promise<number> {
    const pressed = await this.#box(options, WIDTH, options)
    return pressed ?? options.cancel ?? options.buttons.length - 1
  }

  async error(title: string, text: string): Promise<void> {
    process.stderr.write(`${title}\n${text}\n`)
    const content = { title, message: title, detail: text, buttons: [t('知道了')] }
    const isShown =
      !this.#windows.areStuck &&
      (await this.#box(content, WIDTH)
        .then(() => true)
        .catch(() => false))
    if (isShown) return
    const { closed } = showErrorBox(title, text)
    // Elsewhere it may outlive this program; Windows ends it with us.
    if (process.platform === 'win32') await closed
  }

  async choose(parent: HostWindow, items: readonly (string | null)[]): Promise<number | null> {
    const texts = items.filter((item) => item !== null)
    const content = { title: t('请选择'), message: t('请选择'), buttons: texts }
    const pressed = await this.#box(content, MENU_WIDTH, { parent }, true)
    return pressed === null ? null : items.indexOf(texts[pressed]!)
  }

  progress({ title, text, cancel, onCancel }: ProgressBox): ShownProgress {
    const closing = new AbortController()
    let session: Session | undefined
    let latest = ''
    const show = () => void session?.call('Runtime.evaluate', { expression: latest }).catch(() => {})
    const content = { title, message: text, buttons: [cancel], progress: true }
    const shown = this.#windows
      .show({
        ...this.#look(content, WIDTH),
        signal: closing.signal,
        onShown(own) {
          session = own
          show()
        },
      })
      .then((pressed) => {
        if (pressed === buttonId(0)) onCancel()
      })
      .catch(() => {})
    return {
      update(state) {
        latest = `{
          const { text, part, cancellable } = ${JSON.stringify(state)}
          document.querySelector('h1').textContent = text
          document.querySelector('progress').value = part
          document.querySelector('button').disabled = !cancellable
        }`
        show()
      },
      close() {
        closing.abort()
        return shown
      },
    }
  }

  document: HostDialogs['document'] = (options) => this.#windows.show(options)

  async #box(
    content: Parameters<typeof messagePage>[0],
    width: number,
    { parent, signal }: Pick<MessageBox, 'parent' | 'signal'> = {},
    isMenu = false,
  ): Promise<number | null> {
    const look = this.#look(content, width, isMenu)
    const pressed = await this.#windows.show({
      ...(parent && { parent }),
      ...(signal && { signal }),
      ...look,
      isMenu,
    })
    return pressed === null ? null : look.buttons.indexOf(pressed)
  }

  #look(content: Parameters<typeof messagePage>[0], width: number, column = false) {
    return {
      title: content.title,
      width,
      height: FIRST_HEIGHT,
      fitHeight: true,
      background: this.#colours.paper,
      html: messagePage(content, this.#colours, column),
      buttons: content.buttons.map((_, index) => buttonId(index)),
    }
  }

  async #choosePlace(purpose: 'save' | 'folder', options: OpenDialog | SaveDialog): Promise<string | null> {
    const chooser = placeChooser(process.platform, purpose, options, findOnPath)
    if (!chooser) throw new Error(t('系统没有可用的文件对话框，请安装 zenity 后重试'))
    return this.#ask(chooser, options)
  }

  async #ask(
    chooser: SystemDialog,
    { parent, signal }: Pick<OpenDialog, 'parent' | 'signal'>,
  ): Promise<string | null> {
    // The dialog is a program of its own. It can come to lie behind the window, so that goes on hearing the stop key;
    // and left open, it would keep this program from ending.
    const leaving = new AbortController()
    const stop = parent?.on('closed', () => leaving.abort())
    try {
      return await choosePlace(chooser, signal ? AbortSignal.any([leaving.signal, signal]) : leaving.signal)
    } finally {
      stop?.()
    }
  }
}

const dismissedBy = (signal: AbortSignal | undefined) =>
  new Promise<string[]>((resolve) => {
    if (signal?.aborted) resolve([])
    signal?.addEventListener('abort', () => resolve([]), { once: true })
  })
