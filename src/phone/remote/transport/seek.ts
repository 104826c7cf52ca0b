import { find, setFlag, setText } from '../../common/dom'
import type { Commands } from '../commands'
import { enable } from '../controls'
import { isFree, type RemotePage } from '../page'
import { bindGesture } from './gesture'
import { createHint } from './hint'
import { createHoldSeek } from './hold-seek'
import { clock } from './transport'

/** The knob's width, which the way of the finger lacks. */
const KNOB = 16

/** The seek bar. A native range would jump to a finger that only touches it: it serves keys and screen readers. */
export function createSeek(page: RemotePage, commands: Commands): void {
  const bar = find('#seek')
  const range = find<HTMLInputElement>('input', bar)
  const touchArea = find('.touch-area', bar)
  const [position, duration] = [find('#now-position'), find('#now-duration')]
  const hint = createHint({ aside: 120, above: 42 })
  /** The place that is being chosen, or was sent; it stands until the computer tells where it is. */
  let chosen: { readonly seconds: number } | null = null

  const gesture = createHoldSeek({
    ready: () =>
      isFree(page.view) && !document.hidden && !range.disabled && !bar.hidden && !page.view.settingsOpen,
    context() {
      const { state, mode, consoleOpen } = page.view
      if (!state) return ''
      const { projectId, playingTrackId, selectedTrackId, isPlaying } = state
      return JSON.stringify([
        projectId,
        playingTrackId,
        playingTrackId ? '' : selectedTrackId,
        isPlaying,
        state.duration,
        mode,
        consoleOpen,
      ])
    },
    value: () => page.view.state?.position ?? 0,
    duration: () => page.view.state?.duration ?? 0,
    travel: () => range.clientWidth - KNOB,
    show(touch, value) {
      if (value === null) return hint.show(touch, page.t('继续按住以调整'), false)
      chosen = { seconds: value }
      const time = clock(value, page.view.state?.rate ?? 1)
      hint.show(touch, `${time} · ${page.t('左右拖动，松手调整')}`, true)
      setFlag(bar, 'seeking', true)
      paint()
    },
    hide() {
      hint.hide()
      chosen = null
      setFlag(bar, 'seeking', false)
      paint()
    },
    commit: (value) => void seekTo(value),
  })
  bindGesture(touchArea, gesture)
  window.addEventListener('blur', gesture.cancel)

  range.addEventListener('input', () => {
    chosen = { seconds: range.valueAsNumber }
    paint()
  })
  range.addEventListener('change', () => void seekTo(range.valueAsNumber))

  async function seekTo(value: number): Promise<void> {
    const sent = { seconds: value }
    chosen = sent
    paint()
    const trackId = page.view.state?.playingTrackId
    await commands.send({ type: 'seek', value, ...(trackId && { trackId }) })
    if (chosen !== sent) return
    chosen = null
    paint()
  }

  function paint(): void {
    const { state } = page.view
    const seconds = chosen?.seconds ?? state?.position ?? 0
    const length = state?.duration || 1
    const rate = state?.rate ?? 1
    range.max = String(length)
    if (range.valueAsNumber !== seconds) range.value = String(seconds)
    range.style.setProperty('--at', `${Math.min(100, (seconds / length) * 100)}%`)
    setText(position, clock(seconds, rate))
    setText(duration, `/ ${clock(state?.duration ?? 0, rate)}`)
  }

  page.draw(() => {
    const { state } = page.view
    enable(range, page, state !== null && state.duration > 0 && !state.isFading)
    gesture.validate()
    paint()
  })
}
