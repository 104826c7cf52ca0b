import type { RemoteAction } from '#shared/remote/records'
import {
  isNoticeDuration,
  type MonitorNotice,
  NOTICE_MINUTE_MS,
  type NoticeDuration,
  normalizeNoticeSender,
} from '#shared/stage/notice'
import dictionary from '../../text/notices.json'
import { type Language, markupTexts, translator } from '../../text/translate'
import { actionId } from '../action-id'
import { find, make, setAttribute, setFlag, setText } from '../dom'
import { kept } from '../storage'
import markup from './composer.html?raw'
import { hideDialog, isDialogOpen, showDialog } from './dialogs'

const SENDER_KEY = 'ombrix-notice-sender-name-v1'
const MAX_TEXT = 1000
const UNNAMED = '手机遥控'
const UNCONFIRMED = '发送未确认，草稿已保留。请核对电脑后重试。'
const DISCONNECTED = '连接已中断，请恢复连接后重试。'

type NoticeAction = RemoteAction<'notice-send' | 'notice-clear'>
/** A command without its name. */
type Content<Action = NoticeAction> = Action extends unknown ? Omit<Action, 'id'> : never

export interface NoticeComposerOptions {
  /** Opens the dialog; hidden while the computer takes no notices. */
  readonly button: HTMLButtonElement
  language(): Language
  /** Sends a command, and fails unless the computer confirms it. A refusal carries its HTTP status. */
  request(action: NoticeAction): Promise<unknown>
  /** The page closes what else lies open. */
  beforeOpen?(): void
  /** The dialog has opened or closed. */
  opened?(isOpen: boolean): void
  /** A name to begin with. */
  senderName?(): string
  onSenderNameChange?(name: string): void
}

export interface NoticeState {
  readonly canSendNotice: boolean
  readonly online: boolean
  readonly activeNotice: MonitorNotice | null
}

export interface NoticeComposer {
  update(state: NoticeState): void
  close(): void
}

/** The dialog in which a phone's user writes a notice for every display. A draft stays until it is replaced. */
export function create(options: NoticeComposerOptions): NoticeComposer {
  const { button, language } = options
  const t = translator(dictionary, language)
  const dialog = make('dialog', 'notice-composer')
  dialog.id = 'notice-composer-dialog'
  dialog.setAttribute('aria-modal', 'true')
  dialog.setAttribute('aria-labelledby', 'notice-composer-title')
  dialog.innerHTML = markup
  document.body.append(dialog)
  const writeTexts = markupTexts(dialog)

  const closeButton = find<HTMLButtonElement>('.notice-close', dialog)
  const sender = find<HTMLInputElement>('input', dialog)
  const text = find<HTMLTextAreaElement>('textarea', dialog)
  const durations = Array.from(dialog.querySelectorAll<HTMLButtonElement>('.notice-durations button'))
  const send = find<HTMLButtonElement>('.notice-send', dialog)
  const clear = find<HTMLButtonElement>('.notice-clear', dialog)
  const statusLine = find('.notice-status', dialog)

  let savedName = normalizeNoticeSender(kept.read(SENDER_KEY))
  let duration: NoticeDuration = NOTICE_MINUTE_MS
  let state: NoticeState = { canSendNotice: false, online: false, activeNotice: null }
  let running: NoticeAction['type'] | null = null
  let status = { text: '', isError: false }
  /** What may have arrived: sent once more as it is, it keeps its name, so that it can't be carried out twice. */
  let unconfirmed: { readonly content: string; readonly id: string } | null = null
  let shownLanguage = ''
  let updated = ''

  function draw(): void {
    const { canSendNotice, online } = state
    const isBusy = running !== null
    if (shownLanguage !== language()) {
      shownLanguage = language()
      writeTexts(t)
    }
    button.hidden = !canSendNotice
    button.disabled = !online || isBusy
    setAttribute(button, 'title', t('发送通知'))
    setAttribute(button, 'aria-label', t('发送通知'))
    for (const label of Array.from(button.querySelectorAll('span'))) setText(label, t('发送通知'))
    setText(find('.notice-state', dialog), t(state.activeNotice ? '正在显示通知' : '暂未显示通知'))
    setText(find('.notice-count', dialog), `${text.value.length} / 1,000`)
    setText(statusLine, t(status.text))
    setFlag(statusLine, 'error', status.isError)
    for (const choice of durations) {
      setAttribute(choice, 'aria-pressed', durationOf(choice) === duration)
      choice.disabled = isBusy
    }
    text.disabled = sender.disabled = isBusy
    send.disabled = clear.disabled = isBusy || !online || !canSendNotice
    setText(send, t(running === 'notice-send' ? '正在发送…' : '发送通知'))
    setText(clear, t(running === 'notice-clear' ? '正在取消…' : '取消显示'))
  }

  function say(message: string, isError = false): void {
    status = { text: message, isError }
    draw()
  }

  function open(): void {
    if (!state.canSendNotice || !state.online) return
    options.beforeOpen?.()
    sender.value = normalizeNoticeSender(options.senderName?.()) || savedName
    // Good news of the last time says nothing about this one.
    if (running === null && !status.isError) status = { text: '', isError: false }
    draw()
    showDialog(dialog)
    button.setAttribute('aria-expanded', 'true')
    closeButton.focus()
    options.opened?.(true)
  }

  function close(): void {
    if (!isDialogOpen(dialog)) return
    hideDialog(dialog)
    button.setAttribute('aria-expanded', 'false')
    if (!button.hidden) button.focus({ preventScroll: true })
    options.opened?.(false)
  }

  function saveSender(): void {
    savedName = normalizeNoticeSender(sender.value)
    kept.write(SENDER_KEY, savedName)
    options.onSenderNameChange?.(savedName)
  }

  function submitText(): void {
    const draft = text.value.trim()
    if (running === null && isReachable()) {
      if (draft && draft.length <= MAX_TEXT) {
        saveSender()
        const senderName = savedName || UNNAMED
        void submit({ type: 'notice-send', text: draft, durationMs: duration, senderName })
        return
      }
      say(draft ? '最多输入 1,000 个字符' : '请输入通知内容', true)
      text.focus()
    }
  }

  function isReachable(): boolean {
    const reachable = state.canSendNotice && state.online
    if (!reachable) say(DISCONNECTED, true)
    return reachable
  }

  async function submit(action: Content): Promise<void> {
    const content = JSON.stringify(action)
    if (unconfirmed?.content !== content) unconfirmed = { content, id: actionId() }
    const isSend = action.type === 'notice-send'
    running = action.type
    say(isSend ? '正在发送…' : '正在取消…')
    try {
      await options.request({ ...action, id: unconfirmed.id })
      unconfirmed = null
      status = { text: isSend ? '通知已发送' : '通知已取消', isError: false }
    } catch (error) {
      const refused = (error as { status?: number }).status ?? 0
      if (refused >= 400 && refused < 500) unconfirmed = null
      status = { text: UNCONFIRMED, isError: true }
    }
    running = null
    draw()
  }

  button.setAttribute('aria-haspopup', 'dialog')
  button.setAttribute('aria-controls', dialog.id)
  button.setAttribute('aria-expanded', 'false')
  button.addEventListener('click', open)
  closeButton.addEventListener('click', close)
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault()
    close()
  })
  dialog.addEventListener('click', (event) => {
    // The backdrop is the dialog's own; what lies in its box belongs to the form.
    if (event.target === dialog) close()
  })
  dialog.addEventListener('keydown', (event) => {
    event.stopPropagation()
    if (event.key === 'Escape') close()
  })
  sender.addEventListener('change', saveSender)
  text.addEventListener('input', () => say(''))
  for (const choice of durations) {
    choice.addEventListener('click', () => {
      duration = durationOf(choice)
      draw()
    })
  }
  send.addEventListener('click', submitText)
  clear.addEventListener('click', () => {
    if (running === null && isReachable()) void submit({ type: 'notice-clear' })
  })
  draw()

  return {
    update(next) {
      // Pages tell it with every picture that they paint.
      const key = [next.canSendNotice, next.online, next.activeNotice !== null, language()].join()
      if (key === updated) return
      updated = key
      state = next
      draw()
      if (!state.canSendNotice) close()
    },
    close,
  }
}

function durationOf({ value }: HTMLButtonElement): NoticeDuration {
  const duration = value === '' ? null : Number(value)
  return isNoticeDuration(duration) ? duration : NOTICE_MINUTE_MS
}
