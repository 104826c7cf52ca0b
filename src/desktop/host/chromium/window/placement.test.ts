import { expect, test, vi } from 'vitest'
import { Emitter } from '../../events'
import type { WindowEvents } from '../../host'
import type { Session } from '../browser/connection'
import { type PageSize, Placement } from './placement'

const RIM = 30

/** A window of the player on a screen of this size, with a title bar and no window manager. */
function open(screen: { width: number; height: number }, isPopup = false) {
  const look = { width: 1440, height: 900, minWidth: 1040, minHeight: 700 }
  let bounds = { width: look.width, height: look.height, windowState: 'normal' }
  const placement = new Placement(look, new Emitter<WindowEvents>(() => {}), isPopup)
  const call = async (method: string, parameters: { bounds?: object }) => {
    if (method === 'Browser.setWindowBounds') bounds = { ...bounds, ...parameters.bounds }
    return { bounds }
  }
  placement.attach({ call } as unknown as Session, 1)
  const page = (): PageSize => ({
    ...{ innerWidth: bounds.width, innerHeight: bounds.height - RIM },
    ...{ availWidth: screen.width, availHeight: screen.height },
  })
  return {
    bounds: () => bounds,
    seen: () => placement.pageChanged(page()),
    async resize(width: number, height: number) {
      bounds = { width, height, windowState: 'normal' }
      await placement.pageChanged(page())
    },
  }
}

test('a first window that the screen can’t hold is maximised, and fits when it is not', async () => {
  const laptop = open({ width: 1366, height: 728 })
  await laptop.seen()
  expect(laptop.bounds()).toEqual({ width: 1366, height: 728, windowState: 'maximized' })
  const desk = open({ width: 1920, height: 1040 })
  await desk.seen()
  expect(desk.bounds()).toEqual({ width: 1440, height: 900, windowState: 'normal' })
})

test('a window that was made too small grows again, but never behind the system’s bars', async () => {
  vi.useFakeTimers()
  for (const [screen, height] of [
    [{ width: 1920, height: 1040 }, 730],
    [{ width: 1280, height: 672 }, 672],
  ] as const) {
    const window = open(screen)
    await window.seen()
    await window.resize(900, 600)
    await vi.advanceTimersByTimeAsync(1000)
    expect(window.bounds()).toEqual({ width: 1040, height, windowState: 'normal' })
  }
  vi.useRealTimers()
})

test('a minimised window fills the screen although the system brings it back late', async () => {
  const asked: string[] = []
  let state = 'minimized'
  const call = async (method: string, { bounds }: { bounds?: { windowState: string } }) => {
    if (method === 'Browser.setWindowBounds') {
      const wanted = bounds!.windowState
      if (wanted !== 'normal' && state !== 'normal') throw new Error('Restore it to normal state first')
      asked.push(wanted)
      setTimeout(() => {
        state = wanted
      }, 50)
    }
    return { bounds: { windowState: state } }
  }
  const look = { width: 800, height: 600, minWidth: 0, minHeight: 0 }
  const placement = new Placement(look, new Emitter<WindowEvents>(() => {}), true)
  placement.attach({ call } as unknown as Session, 1)
  await placement.set('fullscreen')
  expect(asked).toEqual(['normal', 'fullscreen'])
})
