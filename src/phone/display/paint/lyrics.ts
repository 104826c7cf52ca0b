import { find, setText } from '../../common/dom'
import { bindTrim, create } from '../../common/lyrics/lyrics-view'
import { clockParts } from '../../common/monitor-math'
import { type DisplayPage, playState } from '../page'
import type { Painter } from './loop'

/** The lyrics of the card, in place of clocks and waveform. */
export function lyricsPainter(page: DisplayPage): Painter {
  const view = create(find('#lyrics'))
  const trim = bindTrim(find('#lyric-trim'), 'ombrix-phone-monitor-lyric-trim-v1')
  const [state, title, left] = [find('#lyrics-state'), find('#lyrics-title'), find('#lyrics-remaining')]
  page.draw(() => trim.setLanguage(page.language))

  return ({ frame, position, remaining }) => {
    if (page.shown !== 'lyrics') return
    const { t } = page
    const isEnabled = frame?.lyricsEnabled === true
    const playing = frame?.isPlaying === true
    setText(title, frame?.title || t('演出就绪'))
    setText(state, t(playing ? playState(page.view) : '待命 / 暂停'))
    setText(left, clockParts(remaining, false, true).whole)
    view.render({
      document: isEnabled ? frame.lyrics : null,
      position,
      trackId: frame?.trackId ?? '',
      playing,
      revision: frame?.lyricsRevision ?? '',
      trimMs: trim.value,
      rate: frame?.rate ?? 1,
      scale: page.view.preferences.lyricsFontScale / 100,
      empty: t(isEnabled || !frame ? '当前曲目未匹配歌词' : '歌词功能未开启'),
      intro: t('前奏'),
    })
  }
}
