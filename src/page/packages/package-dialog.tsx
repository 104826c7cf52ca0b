import { useState } from 'react'
import type { MusicFolderOptions, PackageSelection } from '#shared/packages/records'
import type { SectionId } from '#shared/packages/settings'
import { MUSIC_FOLDER_NAME, PROGRAM_NAME } from '#shared/text/product'
import { Button } from '../controls/button'
import { Icon } from '../controls/icon'
import { Dialog } from '../controls/surfaces/dialog'
import { DialogError } from '../controls/surfaces/dialog-error'
import { MARK, marked } from '../marks'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { CancelTransferButton } from './cancel-button'
import { countTracks, proposedFolderName, shownSections } from './choices'
import { ExportKind, FolderContent, ShowChoice } from './export-choices'
import { PackageContent } from './import-choices'
import { SectionList } from './section-list'
import type { MusicFolderDraft, PackageMode, ShowPackagePreview } from './state'
// After the dialog's own styles, which it changes.
import './package-dialog.css'

export interface ShowPackageDialogProps {
  mode: PackageMode
  preview: ShowPackagePreview | null
  /** A preview is being prepared: the dialog can be put away meanwhile. */
  busy?: boolean
  /** A source text. */
  error: string
  musicFolderDraft: MusicFolderDraft | null
  onPickFile: () => void
  onConfirm: (selection: PackageSelection) => void
  onExportMusicFolder: (options: MusicFolderOptions, projectIndices: readonly number[]) => void
  onClose: () => void
  onCancel: () => void
  canceling?: boolean
  cancelConfirming?: boolean
}

/** Exports shows or their music, and imports shows with the settings that are wanted. Each preview begins anew. */
export function ShowPackageDialog(props: ShowPackageDialogProps) {
  return <ShowPackageContent key={props.preview?.key ?? props.mode} {...props} />
}

const HIDE = '收起进度，任务继续进行'

function titles(mode: PackageMode, isFolder: boolean): [title: string, lead: string] {
  if (isFolder) return ['导出音乐文件夹', '保留原始文件名，便于备份与交付。']
  return mode === 'export'
    ? ['完整打包演出', '演出、音乐与已配置的设置，一次保存。']
    : ['恢复演出与设置', '演出将添加到列表，附加设置可按需选择。']
}

const toggled = <Value,>(set: ReadonlySet<Value>, value: Value) => {
  const next = new Set(set)
  if (!next.delete(value)) next.add(value)
  return next
}

function ShowPackageContent(props: ShowPackageDialogProps) {
  useUiPreferences()
  const { mode, preview, busy = false, error, musicFolderDraft: draft, onPickFile, onClose } = props
  const exports = mode === 'export'
  const projects = preview?.projects ?? []
  const [isFolder, setFolder] = useState(exports && draft !== null)
  const [folderName, setFolderName] = useState(
    () => draft?.folderName ?? (proposedFolderName(projects) || t(MUSIC_FOLDER_NAME)),
  )
  const [chosen, setChosen] = useState<ReadonlySet<number>>(
    () => new Set((draft ?? preview?.selection)?.projectIndices ?? projects.map(({ index }) => index)),
  )
  const [wanted, setWanted] = useState<ReadonlySet<SectionId>>(
    () => new Set(preview?.selection?.settingsSections ?? preview?.sections.map(({ id }) => id)),
  )
  const shows = projects.filter(({ index }) => chosen.has(index))
  const sections = shownSections(preview?.sections ?? [], shows, mode)
  const tracks = countTracks(shows)
  const [title, lead] = titles(mode, isFolder)
  const name = folderName.trim()
  const ready = exports
    ? preview !== null && shows.length > 0 && (!isFolder || (name !== '' && tracks > 0))
    : true

  function confirm() {
    if (busy || !ready) return
    if (!preview) return onPickFile()
    const projectIndices = shows.map(({ index }) => index)
    if (isFolder) return props.onExportMusicFolder({ folderName: name, audioMode: 'both' }, projectIndices)
    const included = exports ? sections : sections.filter(({ id }) => wanted.has(id))
    props.onConfirm({ projectIndices, settingsSections: included.map(({ id }) => id) })
  }

  return (
    <Dialog
      {...marked(MARK.packageDialog)}
      className="package"
      eyebrow={`${PROGRAM_NAME} · ${mode}`.toUpperCase()}
      title={t(title)}
      aria-busy={busy || undefined}
      firstFocus={(box) => box}
      closeLabel={busy ? (exports ? null : t(HIDE)) : undefined}
      onClose={onClose}
    >
      <div className="dialog-body">
        <p className="soft">{t(lead)}</p>
        {exports && <ExportKind disabled={busy} isFolder={isFolder} onChoose={setFolder} />}
        {!preview && <Placeholder mode={mode} busy={busy} />}
        {preview && exports && (
          <ShowChoice disabled={busy} projects={projects} chosen={chosen} onChoose={setChosen} />
        )}
        {preview && !exports && (
          <PackageContent
            disabled={busy}
            preview={preview}
            shows={shows}
            onPickFile={onPickFile}
            onChoose={(indices) => setChosen(new Set(indices))}
          />
        )}
        {preview && isFolder && (
          <FolderContent disabled={busy} shows={shows} name={folderName} onName={setFolderName} />
        )}
        {preview && !isFolder && (
          <SectionList
            mode={mode}
            sections={sections}
            shows={shows}
            disabled={busy}
            wanted={wanted}
            onToggle={(id) => setWanted(toggled(wanted, id))}
          />
        )}
      </div>
      <DialogError error={error} />
      <footer>
        <p className="note" role="status">
          {preview ? t('{0} 个演出 · {1} 首音乐', [shows.length, tracks]) : t('音乐与编排完整保留')}
        </p>
        {exports && busy && (
          <Button look="quiet" title={t(HIDE)} onClick={onClose}>
            {t('收起进度')}
          </Button>
        )}
        {busy ? (
          <CancelTransferButton
            onCancel={props.onCancel}
            canceling={props.canceling ?? false}
            cancelConfirming={props.cancelConfirming ?? false}
          />
        ) : (
          <Button onClick={onClose}>{t('取消')}</Button>
        )}
        <Button look="primary" busy={busy} disabled={busy || !ready} onClick={confirm}>
          {t(busy ? '正在准备…' : exports ? '选择位置并导出' : preview ? '确认导入' : '选择演出包')}
        </Button>
      </footer>
    </Dialog>
  )
}

function Placeholder({ mode, busy }: { mode: PackageMode; busy: boolean }) {
  const title = busy
    ? { export: '正在整理演出内容…', import: '正在读取演出包…' }
    : { export: '演出内容暂时不可用', import: '选择一个演出包' }
  return (
    <div className="package-placeholder">
      <Icon name={busy ? 'waiting' : mode} />
      <strong>{t(title[mode])}</strong>
      <small>
        {t(busy ? '正在核对音乐、编排和可恢复的设置。' : '支持 .ombrix 文件，也可读取旧版本演出包。')}
      </small>
    </div>
  )
}
