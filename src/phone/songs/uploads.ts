import { suffixOf } from '#shared/songs/names'
import type { SongRules } from '#shared/songs/records'
import { sizeText } from '#shared/songs/size-text'
import { make } from '../common/dom'
import { deliver } from './delivery'
import { addRow, type Row } from './rows'
import { randomId } from './turn'
import { uploadName } from './upload-name'

interface UploadItem {
  readonly id: string
  readonly name: string
  readonly isVideo: boolean
  readonly row: Row
  readonly button: HTMLButtonElement
  readonly file: File
  /** Calls off the attempt that is under way. */
  attempt: AbortController | null
}

/** Sends files one after the other, in the order in which they were picked. */
export function createUploads({ maxSize, extensions, videoExtensions }: SongRules) {
  const videos = new Set(videoExtensions)
  const known = new Set(extensions.concat(videoExtensions))
  const queue: UploadItem[] = []
  let isRunning = false

  async function pump(): Promise<void> {
    if (isRunning) return
    isRunning = true
    for (let item = queue.shift(); item; item = queue.shift()) await upload(item)
    isRunning = false
  }

  function wait(item: UploadItem): void {
    item.row.say(WAITING)
    item.button.textContent = '取消'
    queue.push(item)
    void pump()
  }

  function cancel(item: UploadItem): void {
    const place = queue.indexOf(item)
    if (place >= 0) queue.splice(place, 1)
    item.attempt?.abort()
    item.attempt = null
    item.row.say('已取消')
    item.button.textContent = '重试'
  }

  /** Why a file isn't sent at all. */
  function refusalOf(name: string, size: number): string {
    if (!known.has(suffixOf(name))) return '暂不支持该格式，请选择音频或视频。'
    return size === 0 || size > maxSize ? `文件为空或超过 ${sizeText(maxSize)} 的上限。` : ''
  }

  function add(file: File): void {
    const name = uploadName(file, known)
    const refusal = refusalOf(name, file.size)
    const row = addRow(name, refusal)
    if (refusal) return
    const button = make('button')
    button.type = 'button'
    row.element.append(button)
    const isVideo = videos.has(suffixOf(name))
    const item: UploadItem = { id: randomId(), name, isVideo, row, button, file, attempt: null }
    button.onclick = () => {
      if (item.attempt || queue.includes(item)) cancel(item)
      else wait(item)
    }
    wait(item)
  }

  return { enqueueFiles: (files: readonly File[]) => files.forEach(add) }
}

const WAITING = '等待传送'

/** Resolves when the attempt is over, however it ended. */
async function upload(item: UploadItem): Promise<void> {
  const { id, name, file, isVideo, row, button } = item
  const attempt = new AbortController()
  const { signal } = attempt
  item.attempt = attempt
  /** A row that was cancelled has had its last word. */
  const say = (text: string) => {
    if (!signal.aborted) row.say(text)
  }
  try {
    await deliver(
      {
        id,
        name,
        file,
        waits: (before) => say(`${WAITING}，前面还有 ${before} 个文件`),
        goes(part) {
          if (part < 1) say(`正在传送 ${Math.floor(part * 100)}%`)
          else say(isVideo ? '已上传，正在提取音轨…' : '正在确认送达…')
        },
      },
      signal,
    )
    if (signal.aborted) return
    say(isVideo ? '音轨已提取，已送达演出电脑' : '已送达演出电脑')
    button.remove()
  } catch (error) {
    if (signal.aborted) return
    say((error as Error).message)
    button.textContent = '重试'
  }
  item.attempt = null
}
