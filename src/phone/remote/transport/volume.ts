import { actionId } from '../../common/action-id'
import { find, setAttribute, setFlag, setText } from '../../common/dom'
import { failed } from '../commands'
import type { Computer } from '../computer'
import { isConnected, type RemotePage, type Side } from '../page'
import type { Polls } from '../polls'
import { promptFaderBounds } from './fader-bounds'
import { bindGesture, type Gesture } from './gesture'
import { createHint } from './hint'
import { createRelativeVolume, wholePercent } from './relative-volume'
import { VolumeLane } from './volume-lane'

/** The click that follows a drag is none. */
const SWALLOW_MS = 500
const STATUS = { sending: '正在同步…', sent: '已同步', untouched: '实时调节' }

/** The master volume: a panel with a fader beside the library, and the buttons that open it. */
export function createVolume(page: RemotePage, computer: Computer, polls: Polls): void {
  const panel = find('#volume-panel')
  const range = find<HTMLInputElement>('input', panel)
  const buttons = Array.from(document.querySelectorAll<HTMLButtonElement>('button[data-volume]'))
  const hint = createHint({ aside: 36, above: 66 })
  const gestures: Gesture[] = []

  const lane = new VolumeLane({
    now: () => performance.now(),
    isConnected: () => isConnected(page.view),
    send: (value) => computer.act({ id: actionId(), type: 'volume', value }),
    failed: (error) => page.set({ message: failed(error) }),
    changed: paint,
    idle: () => void polls.refresh(),
  })

  function followFinger(element: HTMLElement, travel: () => number): void {
    let swallowUntil = 0
    const gesture = createRelativeVolume({
      ready: () => isConnected(page.view) && !document.hidden,
      value: () => lane.value,
      travel,
      change: (value) => lane.choose(value),
      show(touch, value) {
        hint.show(touch, percent(value), true)
        setFlag(element, 'dragging', true)
      },
      end(isTap) {
        hint.hide()
        setFlag(element, 'dragging', false)
        if (!isTap) swallowUntil = performance.now() + SWALLOW_MS
        lane.pump()
      },
    })
    gestures.push(gesture)
    bindGesture(element, gesture)
    element.addEventListener(
      'click',
      (event) => {
        if (performance.now() < swallowUntil) event.stopImmediatePropagation()
      },
      true,
    )
  }

  function open(side: Side | null): void {
    for (const gesture of gestures) gesture.cancel()
    page.set({ volumeSide: side })
  }

  const touchArea = find('.touch-area', panel)
  followFinger(touchArea, () => touchArea.clientHeight)
  for (const button of buttons) {
    const side = button.dataset.volume as Side
    if (button.closest('#console')) followFinger(button, () => innerHeight * 0.35)
    button.addEventListener('click', () => open(page.view.volumeSide === side ? null : side))
  }
  find('.close', panel).addEventListener('click', () => open(null))
  range.addEventListener('input', () => {
    if (!gestures.some(({ active }) => active)) lane.choose(wholePercent(range.valueAsNumber))
  })
  document.addEventListener('keydown', ({ key }) => {
    const { settingsOpen, volumeSide } = page.view
    if (key === 'Escape' && volumeSide && !settingsOpen) open(null)
  })
  document.addEventListener('visibilitychange', () => document.hidden && lane.drop())
  window.addEventListener('pagehide', () => lane.drop())

  function paint(): void {
    const text = percent(lane.value)
    if (range.valueAsNumber !== lane.value) range.value = String(lane.value)
    setAttribute(range, 'aria-valuetext', text)
    panel.style.setProperty('--part', String(lane.value))
    for (const value of Array.from(document.querySelectorAll('.volume-value'))) setText(value, text)
    setText(find('.status', panel), page.t(STATUS[lane.status]))
  }

  /** In the prompter the panel floats, for as long as the console lies there. */
  function place(): void {
    const { mode, consoleOpen, volumeSide } = page.view
    const floats = mode === 'prompt' && consoleOpen && volumeSide !== null
    const box = (selector: string) => find(selector).getBoundingClientRect()
    const [column, head] = [box('#page'), box('.head')]
    // Where the console stands beside the text, the panel has the height of both.
    const isBeside = box('#console').top <= head.bottom + 1
    const foot = isBeside ? box('#dock') : box('#console [data-command="pause"]')
    const bounds = floats && promptFaderBounds(head.bottom - column.top, foot.top - column.top, column.height)
    panel.style.top = bounds ? `${bounds.top}px` : ''
    panel.style.height = bounds ? `${bounds.height}px` : ''
  }
  window.addEventListener('resize', place)

  let shownSide: Side | null = null
  let adopted = page.view.state
  page.draw(() => {
    const { state, volumeSide } = page.view
    const isUsable = isConnected(page.view)
    if (!isUsable) for (const gesture of gestures) gesture.cancel()
    if (state !== adopted) {
      adopted = state
      if (state && !gestures.some(({ active }) => active)) lane.adopt(state.volume)
    }
    range.disabled = !isUsable
    for (const button of buttons) {
      button.disabled = !isUsable
      setAttribute(button, 'aria-expanded', button.dataset.volume === volumeSide)
    }
    panel.hidden = volumeSide === null
    setFlag(document.body, 'volume', volumeSide ?? '')
    paint()
    if (shownSide === volumeSide) return
    place()
    shownSide = volumeSide
    if (volumeSide) void polls.refresh()
    else {
      // A value that waited for the connection goes now or never.
      lane.pump()
      void polls.refreshWhole()
    }
  })
}

const percent = (value: number) => `${Math.round(value * 100)}%`
