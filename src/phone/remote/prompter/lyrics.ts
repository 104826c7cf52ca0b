import { find, setText } from '../../common/dom'
import { bindTrim, create } from '../../common/lyrics/lyrics-view'
import { displayPosition } from '../../common/monitor-math'
import type { Computer } from '../computer'
import type { RemotePage } from '../page'
import { showsLyrics } from '../polls'
import { trackName } from '../transport/transport'

/** 25 times a second is enough for an eye that reads. */
const PAINT_EVERY_MS = 40
/** The size of letters at which the lyrics have their own. */
const USUAL_SIZE = 28

/** The lyrics of the playing card, which run on by the computer's clock between two replies. */
export function createPromptLyrics(page: RemotePage, computer: Computer, size: () => number): void {
  const view = create(find('#lyrics'))
  const trim = bindTrim(find('#lyric-trim'), 'ombrix-remote-prompt-lyric-trim-v1')
  const title = find('#lyrics-title')
  let frame = 0
  let painted = Number.NEGATIVE_INFINITY

  function paint(time: number): void {
    frame = requestAnimationFrame(paint)
    if (time - painted < PAINT_EVERY_MS) return
    painted = time
    const { t } = page
    const { state } = page.view
    const { playingTrackId = '', rate = 1, isPlaying = false, position = 0, duration = 0 } = state ?? {}
    const isEnabled = state?.lyricsEnabled === true
    setText(title, state?.playingName || (state && trackName(state, playingTrackId)) || t('等待选曲'))
    view.render({
      document: isEnabled ? state.lyrics : null,
      position: displayPosition(
        { position, inPoint: 0, outPoint: duration, rate, isPlaying },
        computer.stateAge,
      ),
      trackId: playingTrackId,
      playing: isPlaying,
      revision: state?.lyricsRevision ?? '',
      trimMs: trim.value,
      rate,
      scale: size() / USUAL_SIZE,
      empty: t(isEnabled ? '当前曲目未匹配歌词' : '请在电脑「歌词管理」开启歌词'),
      intro: t('前奏'),
    })
  }

  function follow(): void {
    const isWanted = showsLyrics(page.view) && !document.hidden
    if (isWanted === (frame !== 0)) return
    cancelAnimationFrame(frame)
    frame = isWanted ? requestAnimationFrame(paint) : 0
  }
  document.addEventListener('visibilitychange', follow)
  page.draw(() => {
    trim.setLanguage(page.language)
    follow()
  })
}
