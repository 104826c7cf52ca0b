import { safePlaybackRate } from '#shared/audio/playback-rate'
import { find, setAttribute, setFlag, setText } from '../common/dom'
import { clockParts } from '../common/monitor-math'
import { markupTexts } from '../text/translate'
import type { HeldFrame } from './frame'
import { type DisplayPage, playState } from './page'

const NOTHING = '—'
const SUBTITLES = { monitor: '多端看板', lyrics: '歌词', assistant: '台助模式' }
const VIBRATION_MS = 8
const PRESSED_MS = 130

/** What changes with the card, the show and the choices of this browser, and never with the clock. */
export function createShell(page: DisplayPage, productName: string): void {
  const root = find('#page')
  const writeTexts = markupTexts(document)
  const lyricsButton = find('#lyrics-button')
  let shownLanguage = ''

  lyricsButton.addEventListener('click', () => {
    page.prefer({ view: page.shown === 'lyrics' ? 'monitor' : 'lyrics' })
    page.set({ overlay: null })
  })
  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape' && page.view.overlay !== 'notice') page.set({ overlay: null })
  })
  document.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button')
    if (button) feelPress(button)
  })

  page.draw(() => {
    const { t, view, shown, language, theme } = page
    const { preferences, frame, roundTrip } = view
    if (shownLanguage !== language) {
      shownLanguage = language
      document.documentElement.lang = language === 'en' ? 'en' : 'zh-CN'
      writeTexts(t)
    }
    setFlag(document.documentElement, 'theme', theme)
    setFlag(root, 'view', shown)
    setFlag(root, 'layout', preferences.secondary === 'hidden' ? 'stage' : 'dual')
    setFlag(root, 'spectrum', preferences.spectrumVisible)
    setFlag(root, 'meters', preferences.meters)
    setFlag(root, 'info', preferences.info)
    find('#monitor').hidden = shown !== 'monitor'
    find('#lyrics-view').hidden = shown !== 'lyrics'
    lyricsButton.hidden = shown !== 'lyrics' && frame?.lyricsEnabled !== true
    setAttribute(lyricsButton, 'aria-pressed', shown === 'lyrics')
    setText(find('#subtitle'), t(SUBTITLES[shown]))
    setText(find('#round-trip output'), roundTrip === null ? NOTHING : `${Math.round(roundTrip)} ms`)
    drawCard(frame)
  })

  function drawCard(frame: HeldFrame | null): void {
    const { t } = page
    const time = (seconds = 0) => clockParts(seconds).whole
    const title = frame?.title || t('演出就绪')
    setText(find('#play-state'), t(playState(page.view)))
    setText(find('#title'), title)
    setAttribute(find('#title'), 'title', frame?.originalTitle || title)
    setText(find('#show-name'), frame?.projectName || productName)
    setText(find('#next b'), frame?.nextTitle || NOTHING)
    setText(find('#in-point'), `IN ${time(frame?.inPoint)}`)
    setText(find('#out-point'), `OUT ${time(frame?.outPoint)}`)
    setText(find('#output-name'), t(frame?.outputName || NOTHING))
    setText(find('#range'), `${time(frame?.inPoint)} → ${time(frame?.outPoint)}`)
    const pitch = frame?.pitch ?? 0
    const speed = Math.round(safePlaybackRate(frame?.rate) * 100)
    setText(find('#speed'), `${speed}% · ${pitch > 0 ? '+' : ''}${pitch} ${t('半音')}`)
    const isTimecode = frame?.timecodeActive === true
    setText(find('#format-label'), t(isTimecode ? '时间码' : '素材格式'))
    setText(find('#format'), (isTimecode ? frame.timecode : frame?.format) || NOTHING)
  }
}

/** A press is felt at once, whatever comes of it. */
function feelPress(button: HTMLElement): void {
  setFlag(button, 'pressed', true)
  setTimeout(() => setFlag(button, 'pressed', false), PRESSED_MS)
  try {
    navigator.vibrate?.(VIBRATION_MS)
  } catch {
    // A browser may refuse it.
  }
}
