import { copyText } from '../../../controls/copy-text'
import { Menu, MenuItem } from '../../../controls/surfaces/menu'
import { MARK, marked } from '../../../marks'
import { t } from '../../../text/i18n'
import type { TextRange } from '../runs'
import type { CueDocument } from './document'

/** The point of a right click, and what was selected then. */
export interface EditMenuPlace extends TextRange {
  readonly x: number
  readonly y: number
}

interface EditMenuProps {
  place: EditMenuPlace
  cue: CueDocument
  disabled: boolean
  onClose: () => void
  /** Gives the focus back to the text. */
  onDone: () => void
}

const NO_CLIPBOARD = '无法访问剪贴板，请重试'

async function readClipboard(): Promise<string> {
  const desktop = window.ombrixDesktop
  return desktop ? desktop.readCueClipboard() : navigator.clipboard.readText()
}

export function EditMenu({ place, cue, disabled, onClose, onDone }: EditMenuProps) {
  const { text } = cue.state.get()
  const all = place.start === place.end

  /** The menu closes first: what it does takes the focus to the text. */
  async function run(work: () => Promise<void>): Promise<void> {
    onClose()
    try {
      await work()
    } catch {
      cue.refuse(NO_CLIPBOARD)
    }
  }

  async function copy(): Promise<void> {
    await copyText(all ? text : text.slice(place.start, place.end))
    onDone()
  }

  async function paste(): Promise<void> {
    const pasted = await readClipboard()
    // The range was chosen in another text.
    if (pasted !== '' && cue.state.get().text === text) cue.paste(pasted, place)
  }

  return (
    <Menu label={t('编辑文字')} place={place} onClose={onClose} {...marked(MARK.keyExempt)}>
      <MenuItem icon="copy" disabled={text === ''} onClick={() => run(copy)}>
        {t(all ? '复制全文' : '复制')}
      </MenuItem>
      <MenuItem icon="paste" disabled={disabled} onClick={() => run(paste)}>
        {t('粘贴')}
      </MenuItem>
    </Menu>
  )
}
