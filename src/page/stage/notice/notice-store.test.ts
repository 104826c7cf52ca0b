import { expect, it, vi } from 'vitest'
import { MonitorNoticeStore } from './notice-store'

/** A clock that a test turns, which may also be set back. */
function clock(now = 1000) {
  const timers: { at: number; run: () => void }[] = []
  const store = new MonitorNoticeStore({
    wallClock: () => now,
    timer(ms, run) {
      const timer = { at: now + ms, run }
      timers.push(timer)
      return () => void timers.splice(timers.indexOf(timer), 1)
    },
  })
  return {
    store,
    timers,
    set: (to: number) => {
      now = to
    },
    fire: () => timers.shift()!.run(),
  }
}

it('shows a notice until its time is over, whenever the timer comes', () => {
  const { store, set, fire, timers } = clock()
  const told = vi.fn()
  store.subscribe(told)
  expect(store.send(' Five minutes ').expiresAt).toBe(61_000)
  set(61_000)
  expect(store.get()).toBeNull()
  // The computer's clock is set back: the notice is not over yet.
  set(30_000)
  fire()
  expect(store.get()?.text).toBe('Five minutes')
  set(61_000)
  fire()
  expect(told).toHaveBeenCalledTimes(2)
  expect(timers).toHaveLength(0)
})

it('keeps what is shown when a new text is refused, and clears it for a notice that is none', () => {
  const { store, timers } = clock()
  const notice = store.send('Hold', null)
  expect(timers).toHaveLength(0)
  expect(() => store.send(' ')).toThrow('请输入 1 至 1000 字的通知内容')
  expect(() => store.send('Go', 120_000 as never)).toThrow('无效的通知显示时长')
  expect(store.get()).toEqual(notice)
  store.apply({ ...notice, expiresAt: 5 })
  expect(store.get()).toBeNull()
})
