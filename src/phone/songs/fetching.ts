import type { OfferedSong } from '#shared/songs/records'
import { sizeText } from '#shared/songs/size-text'
import { find, make } from '../common/dom'
import { ask } from './computer'
import { isWeChat } from './device'
import { addRow, type Row } from './rows'
import { comesNext, randomId } from './turn'

/** Lists what the operator shares. */
export async function offerSongs(): Promise<void> {
  find('#heading').textContent = '取走音乐'
  find('#hint').textContent = isWeChat
    ? '请点微信右上角「…」选择「在浏览器打开」，再点下载保存原音频。'
    : '点「下载」保存音控师分享的原音频。'
  for (const song of await ask<OfferedSong[]>('/songs')) {
    const row = addRow(song.name, sizeText(song.size))
    const link = linkTo(song, '')
    row.element.append(link)
    let isAwaited = false
    link.onclick = async (event) => {
      event.preventDefault()
      if (isAwaited) return
      isAwaited = true
      row.say('等待下载')
      line = line.then(() => download(song, row))
      await line
      isAwaited = false
    }
  }
}

/** One phone asks for one song at a time. */
let line: Promise<void> = Promise.resolve()

/**
 * The computer hands out a few songs at once. A browser would only say that the download has failed: so the page
 * waits, and says why.
 */
async function download(song: OfferedSong, row: Row): Promise<void> {
  const id = randomId()
  const waits = (before: number) => row.say(`等待下载，前面还有 ${before} 个文件`)
  try {
    await comesNext({ id, waits }, new AbortController().signal)
    linkTo(song, `?turn=${id}`).click()
    row.say(sizeText(song.size))
  } catch (error) {
    row.say((error as Error).message)
  }
}

function linkTo({ name, href }: OfferedSong, turn: string): HTMLAnchorElement {
  const link = make('a', '', '下载')
  link.href = href + turn
  link.download = name
  return link
}
