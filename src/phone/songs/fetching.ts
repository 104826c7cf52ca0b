import type { OfferedSong } from '#shared/songs/records'
import { sizeText } from '#shared/songs/size-text'
import { find, make } from '../common/dom'
import { ask } from './computer'
import { isWeChat } from './device'
import { addRow } from './rows'

/** Lists what the operator shares. */
export async function offerSongs(): Promise<void> {
  find('#heading').textContent = '取走音乐'
  find('#hint').textContent = isWeChat
    ? '请点微信右上角「…」选择「在浏览器打开」，再点下载保存原音频。'
    : '点「下载」保存音控师分享的原音频。'
  for (const { name, size, href } of await ask<OfferedSong[]>('/songs')) {
    const link = make('a', '', '下载')
    link.href = href
    link.download = name
    addRow(name, sizeText(size)).element.append(link)
  }
}
