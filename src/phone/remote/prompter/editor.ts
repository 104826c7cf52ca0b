import type { PhoneTextCue } from '#shared/remote/records'
import { actionId } from '../../common/action-id'
import { find, setText } from '../../common/dom'
import { hideDialog, showDialog } from '../../common/notices/notices'
import type { Computer } from '../computer'
import { failureText } from '../language'
import { isConnected, isFree, type RemotePage } from '../page'
import type { Polls } from '../polls'

export const UNEDITABLE = '当前状态不允许编辑，请在电脑上解锁或退出多机同步、时间码跟随。'
const LONGEST = 20_000
const LOWEST = 180

interface Edit {
  readonly projectId: string
  readonly cue: PhoneTextCue
}

export interface Editor {
  open(cue: PhoneTextCue): void
}

/** Writes the text of a card. Nothing that the computer says overwrites a draft; it can only keep it from being saved. */
export function createEditor(page: RemotePage, computer: Computer, polls: Polls): Editor {
  const dialog = find<HTMLDialogElement>('#editor')
  const field = find<HTMLTextAreaElement>('textarea', dialog)
  const save = find<HTMLButtonElement>('#editor-save')
  const closers = [find<HTMLButtonElement>('.close', dialog), find<HTMLButtonElement>('#editor-cancel')]
  let edit: Edit | null = null
  let isSaving = false
  /** What went wrong with the last save. */
  let failure = ''

  /** Why the draft can't be saved now, or nothing. */
  function obstacle({ projectId, cue }: Edit): string {
    const { state } = page.view
    const now = state?.projectId === projectId ? state.textCues.find(({ id }) => id === cue.id) : undefined
    if (!now) return '演出或文字卡已变化，请关闭后重新打开编辑。'
    if (now.text !== cue.text) return '电脑上的内容已更新，请关闭后重新打开编辑。'
    return state?.canEditTextCues ? '' : UNEDITABLE
  }

  function close(): void {
    if (!edit || isSaving) return
    edit = null
    hideDialog(dialog)
    page.set({ writing: false })
  }

  async function submit(): Promise<void> {
    if (!edit || isSaving || save.disabled) return
    if (field.value.length > LONGEST) {
      failure = page.t('最多可输入 20,000 个字符')
      return draw()
    }
    const { projectId, cue } = edit
    isSaving = true
    failure = ''
    page.set({ sending: true })
    try {
      await computer.act({
        id: actionId(),
        type: 'editTextCue',
        projectId,
        trackId: cue.id,
        baseText: cue.text,
        text: field.value,
      })
      isSaving = false
      close()
      page.set({ sending: false, message: { text: '文字已保存' } })
      void polls.refreshWhole()
    } catch (error) {
      isSaving = false
      const why = failureText(page.t, (error as Error).message)
      failure = `${why} · ${page.t('保存未确认，文字已保留，请核对电脑后重试。')}`
      page.set({ sending: false })
    }
  }

  /** Keeps the dialog between the keyboard and the top of what can be seen. */
  function placeDialog(): void {
    if (!edit) return
    const { visualViewport } = window
    dialog.style.height = `${Math.max(LOWEST, visualViewport?.height ?? innerHeight)}px`
    dialog.style.top = `${Math.max(0, visualViewport?.offsetTop ?? 0)}px`
  }

  function draw(): void {
    if (!edit) return
    const { t, view } = page
    const why = obstacle(edit)
    save.disabled = !isConnected(view) || view.sending || isSaving || why !== ''
    setText(save, t(isSaving ? '正在保存…' : '保存修改'))
    for (const button of closers) button.disabled = isSaving
    field.readOnly = isSaving
    setText(find('#editor-error'), isSaving ? '' : why ? t(why) : failure)
    const length = field.value.length.toLocaleString(page.language)
    setText(find('#editor-count'), `${length} / 20,000`)
  }

  for (const button of closers) button.addEventListener('click', close)
  save.addEventListener('click', () => void submit())
  field.addEventListener('input', draw)
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault()
    close()
  })
  dialog.addEventListener('keydown', (event) => {
    event.stopPropagation()
    if (event.key === 'Escape' && !event.isComposing) close()
  })
  window.addEventListener('resize', placeDialog)
  window.visualViewport?.addEventListener('resize', placeDialog)
  window.visualViewport?.addEventListener('scroll', placeDialog)
  page.draw(draw)

  return {
    open(cue) {
      const { state } = page.view
      if (!isFree(page.view) || !state?.canEditTextCues) return
      edit = { projectId: state.projectId, cue }
      failure = ''
      field.value = cue.text
      setText(find('#editor-card'), cue.name)
      placeDialog()
      showDialog(dialog)
      page.set({ writing: true, volumeSide: null })
      draw()
      field.focus()
    },
  }
}
