import { allowedAudio, VIDEO_EXTENSIONS } from '#shared/media/formats'
import { checkCards } from './check-cards'
import { insertImportedFiles } from './import-results'
import type { Importing, ImportRun } from './import-run'
import type { ImportTarget } from './import-target'
import { newCursor } from './insert-files'

const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1 || name.length)

const isVideoFile = ({ name, type }: File) =>
  type.startsWith('video/') || VIDEO_EXTENSIONS.has(`.${extensionOf(name).toLowerCase()}`)

/** Without a desktop side the page plays the files out of its own memory, for as long as it lives. */
export async function importBrowserFiles(
  importing: Importing,
  run: ImportRun,
  files: readonly File[],
  target: ImportTarget,
): Promise<void> {
  const { host } = importing
  run.session.assertActive()
  const audio = files.filter(
    (file) => !isVideoFile(file) && (file.type.startsWith('audio/') || allowedAudio(file.name)),
  )
  if (files.some(isVideoFile)) host.notify('请使用桌面版导入视频，桌面版会先提取音频再保存')
  else if (audio.length === 0) host.notify('没有发现可导入的音乐文件')
  if (audio.length === 0) return
  const inputs = audio.map((file) => ({
    name: file.name,
    fileName: file.name,
    src: URL.createObjectURL(file),
    format: extensionOf(file.name),
  }))
  const cards = await insertImportedFiles(importing, run, newCursor(target), inputs)
  await checkCards(importing, run, cards)
}

/** The browser's own dialog for files. */
export function pickFiles(chosen: (files: readonly File[]) => void): void {
  const input = document.createElement('input')
  input.type = 'file'
  input.multiple = true
  input.accept = 'audio/*,.flac,.aif,.aiff'
  input.onchange = () => chosen(Array.from(input.files ?? []))
  input.click()
}
