import { suffixOf } from '#shared/songs/names'
import type { SongRules } from '#shared/songs/records'
import { sizeText } from '#shared/songs/size-text'
import { make } from '../common/dom'
import { authorization, failureOf } from './computer'
import { addRow, type Row } from './rows'
import { uploadName } from './upload-name'

interface UploadItem {
  /** The same at every attempt: a song that has arrived already isn't kept twice. */
  readonly id: string
  readonly name: string
  readonly isVideo: boolean
  readonly row: Row
  readonly button: HTMLButtonElement
  /** Gone once it is delivered. */
  file: File | null
  request: XMLHttpRequest | null
  isCanceled: boolean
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
    item.isCanceled = false
    item.row.say('等待传送')
    item.button.textContent = '取消'
    queue.push(item)
    void pump()
  }

  function cancel(item: UploadItem): void {
    item.isCanceled = true
    const place = queue.indexOf(item)
    if (place >= 0) queue.splice(place, 1)
    item.row.say('已取消')
    item.button.textContent = '重试'
    item.request?.abort()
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
    const item: UploadItem = {
      id: randomId(),
      name,
      isVideo,
      row,
      button,
      file,
      request: null,
      isCanceled: false,
    }
    button.onclick = () => {
      if (item.request || queue.includes(item)) cancel(item)
      else wait(item)
    }
    wait(item)
  }

  return { enqueueFiles: (files: readonly File[]) => files.forEach(add) }
}

/** Resolves when the attempt is over, however it ended. */
function upload(item: UploadItem): Promise<void> {
  const { id, name, isVideo, row, button } = item
  // Only this kind of request tells how much has gone out.
  const request = new XMLHttpRequest()
  item.request = request
  return new Promise((resolve) => {
    request.upload.onprogress = ({ loaded, total }) => {
      if (!item.isCanceled && loaded < total) row.say(`正在传送 ${Math.floor((loaded / total) * 100)}%`)
    }
    request.upload.onload = () => {
      if (!item.isCanceled) row.say(isVideo ? '已上传，正在提取音轨…' : '正在确认送达…')
    }
    request.onloadend = () => {
      item.request = null
      if (request.status === 201) {
        row.say(isVideo ? '音轨已提取，已送达演出电脑' : '已送达演出电脑')
        button.remove()
        item.file = null
      } else {
        row.say(item.isCanceled ? '已取消' : failureOf(request.responseText))
        button.textContent = '重试'
      }
      resolve()
    }
    request.open('POST', '/upload')
    request.setRequestHeader('Authorization', authorization)
    request.setRequestHeader('X-Send-Id', id)
    request.setRequestHeader('X-Song-Name', encodeURIComponent(name))
    request.setRequestHeader('Content-Type', 'application/octet-stream')
    request.send(item.file)
  })
}

/** Over plain HTTP browsers make no ready identifiers. */
const randomId = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => `0${byte.toString(16)}`.slice(-2)).join('')
