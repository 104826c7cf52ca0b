import type { SongRules } from '#shared/songs/records'
import { sizeText } from '#shared/songs/size-text'
import { find } from '../common/dom'
import { ask } from './computer'
import { isAndroid, isAppleMobile, picksInWeChat } from './device'
import { createUploads } from './uploads'
import { helpInWeChat } from './wechat-help'

/** Lets the phone's owner pick songs and videos, once the computer has said what it takes. */
export async function takeSongs(): Promise<void> {
  find('#heading').textContent = '送歌到现场'
  find('#hint').textContent = '可选择本地音频或相册视频。电脑会自动提取视频音轨，音控师确认后即可加入演出。'
  const rules = await ask<SongRules>('/upload')
  const { maxSize, extensions, videoExtensions } = rules
  const takesVideos = videoExtensions.length > 0
  const local = find<HTMLInputElement>('#local')
  const album = find<HTMLInputElement>('#album')
  // There a filter hides files that the phone knows no type of.
  if (!isAndroid && !picksInWeChat) {
    const kinds = takesVideos ? ['audio/*', 'video/*'] : ['audio/*']
    local.accept = extensions.concat(videoExtensions, kinds).join()
  }
  // An iPhone offers its photo library in the same sheet.
  find('#album-picker').hidden = isAppleMobile || !takesVideos
  find('#limits').textContent = `每个文件最多 ${sizeText(maxSize)}，传送时请保持此页打开。`

  const uploads = createUploads(rules)
  const help = picksInWeChat ? helpInWeChat(local) : null
  for (const picker of [local, album]) {
    picker.onchange = () => {
      help?.hide()
      uploads.enqueueFiles(Array.from(picker.files || []))
      // So that the same file can be picked again.
      picker.value = ''
    }
  }
  find('#send').hidden = false
}
