/*
 * Draws whatever request the editing state holds, and nothing when there is none. `EditDialog`
 * picks the title and the confirm text from the kind and mode of the request, `Body` shows a
 * question or a text field, and `MusicStops` watches the player for music that the deletion would
 * cut off. No request is kept here: typing and ticking go through `ops.changeDialog` and come back
 * by way of the observable.
 */
import { useId } from 'react'
import { CheckBox } from '../../controls/choice'
import { TextField } from '../../controls/field'
import { FormDialog } from '../../controls/surfaces/form-dialog'
import { MARK, marked } from '../../marks'
import { usePlayer, usePlayerState } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { defaultName, t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import type { EditDialogState } from '../dialog-state'

/**
 * These tables are indexed by the kind and mode of a request, so a new kind or mode needs an entry
 * here. `NAME_WANTED` has none for cards, as they are only deleted in this dialog.
 */
const SUBJECTS = { project: '演出项目', category: '音乐分类', track: '音乐列表' } as const
const TITLES = { create: '新建', rename: '修改名称', delete: '确认删除' } as const
const NAME_WANTED = { project: '输入演出项目名称', category: '输入音乐分类名称' } as const

/** Names, renames and deletes shows, categories and cards. */
export function EditDialog() {
  useUiPreferences()
  const { editing, ops } = usePlayer()
  const open = useObservable(editing.dialog)
  // Has to stay below the hooks, which must run in the same order whether a dialog is open or not.
  if (!open) return null
  const { request, error, busy } = open
  const abnormal = request.kind === 'track' && request.abnormalOnly
  return (
    <FormDialog
      // Another question is another dialog, with its own first focus.
      key={`${request.kind} ${request.mode}`}
      {...marked(MARK.editDialog)}
      className="edit-dialog"
      eyebrow={t(SUBJECTS[request.kind])}
      title={t(abnormal ? '删除异常素材' : TITLES[request.mode])}
      confirm={t(confirmText(request))}
      danger={request.mode === 'delete'}
      error={error}
      busy={busy}
      onConfirm={() => void ops.submitDialog()}
      onClose={ops.closeDialog}
    >
      <Body request={request} busy={busy} />
      <MusicStops request={request} />
    </FormDialog>
  )
}

/**
 * Returns the untranslated text; the caller passes it through `t`. Broken cards are handled before
 * the count, so one and several of them read the same.
 */
function confirmText(request: EditDialogState): string {
  if (request.mode !== 'delete') return '确定'
  if (request.kind !== 'track') return '确认删除'
  if (request.abnormalOnly) return '删除异常素材'
  return request.targetIds.length > 1 ? '删除已选音乐' : '确认删除'
}

interface BodyProps<Request = EditDialogState> {
  request: Request
  busy: boolean
}

/**
 * The order of the branches narrows the type: cards are only ever deleted, then come the deletions
 * of shows and categories, and what is left for the text field is a creation or a renaming, which
 * has a `value`.
 */
function Body({ request, busy }: BodyProps) {
  const { ops } = usePlayer()
  if (request.kind === 'track') return <p>{cardsText(request)}</p>
  if (request.mode === 'delete') {
    return (
      <>
        <p>
          {t('确定删除“')}
          {defaultName(request.targetName)}
          {t('”吗？')}
          {t(
            request.kind === 'project'
              ? '此项目中的编排会一并移除。'
              : '默认保留其中的音乐、提示卡和节目单，仅在“全部音乐”中显示，不移入其他分类。',
          )}
        </p>
        {request.kind === 'category' && (
          <Option
            label="同时删除分类内卡片"
            note="勾选后，此分类的音乐、提示卡和节目单将从当前演出及“全部音乐”中删除。其他分类或演出中的独立副本、原始文件不受影响；指向这些卡片的标记连接会移除。此操作不可撤销。"
            checked={request.deleteCategoryTracks}
            disabled={busy}
            onChange={(deleteCategoryTracks) => ops.changeDialog({ deleteCategoryTracks })}
          />
        )}
      </>
    )
  }
  return (
    <>
      <TextField
        aria-label={t(NAME_WANTED[request.kind])}
        placeholder={t(NAME_WANTED[request.kind])}
        value={request.value}
        readOnly={busy}
        onChange={(value) => ops.changeDialog({ value })}
        // A new name mostly takes the place of the whole old one.
        onFocus={(event) => event.currentTarget.select()}
      />
      {request.kind === 'category' && request.mode === 'create' && (
        <Option
          label="设为候场分类"
          note="可创建多个候场分类，仍可正常导入和编辑音乐。"
          checked={request.isStandby}
          disabled={busy}
          onChange={(isStandby) => ops.changeDialog({ isStandby })}
        />
      )}
    </>
  )
}

/** What goes may be heard in the hall, also since the question was asked: a phone or a plan can start it meanwhile. */
function MusicStops({ request }: { request: EditDialogState }) {
  const isHeard = usePlayerState(({ playingIds, projects }) => {
    // A category is left out because deleting it never cuts music off: without its cards they play
    // on, and with them `deleteCategory` refuses while one is in use.
    if (request.mode !== 'delete' || request.kind === 'category') return false
    if (request.kind === 'track') return request.targetIds.some((id) => playingIds.includes(id))
    const show = projects.find(({ id }) => id === request.targetId)
    // The show may already have left the library while the question is open; then there is nothing
    // to warn of.
    return show?.tracks.some(({ id }) => playingIds.includes(id)) ?? false
  })
  return (
    isHeard && (
      <p className="failure-note" role="alert">
        {t('正在播放的音乐会立即停止。')}
      </p>
    )
  )
}

/**
 * The numbers in braces are filled from the list: two chosen cards give the text with the count 2,
 * a single one the text with its name. Broken cards come first, since there `targetName` is the
 * name of the show and not of a card.
 */
function cardsText(request: Extract<EditDialogState, { kind: 'track' }>): string {
  const { targetIds, targetName, abnormalOnly } = request
  const count = targetIds.length
  if (abnormalOnly) {
    return t('确认删除演出“{0}”中的 {1} 项异常素材吗？此操作不可撤销。', [defaultName(targetName), count])
  }
  return count > 1
    ? t('确认删除所选的 {0} 首音乐曲目吗？此操作不可撤销。', [count])
    : t('确认删除“{0}”音乐曲目吗？此操作不可撤销。', [targetName])
}

interface OptionProps {
  label: string
  note: string
  checked: boolean
  disabled: boolean
  onChange: (checked: boolean) => void
}

/**
 * `label` and `note` come in untranslated. The generated id ties the note to the box, so that a
 * screen reader reads it as its description; the remaining props go straight to the box.
 */
function Option({ label, note, ...rest }: OptionProps) {
  const id = useId()
  return (
    <div>
      <CheckBox aria-describedby={id} {...rest}>
        {t(label)}
      </CheckBox>
      <p id={id} className="note">
        {t(note)}
      </p>
    </div>
  )
}
