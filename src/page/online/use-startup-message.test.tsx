// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Announcement } from '#shared/online/records'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

const news: Announcement = { id: 'news', title: 'News', mode: 'once', blocks: [] }

/**
 * Only the type is imported statically. The module keeps a flag of its own between renders, so the
 * hook itself is loaded afresh before each test.
 */
let useStartupMessage: typeof import('./use-startup-message').useStartupMessage
let root: Root
let seen: string[]
let answer: () => Promise<Announcement | null>
const desktop = {
  checkStartupMessage: () => answer(),
  // `push` returns the new length, so this records the id and answers true.
  markStartupMessageSeen: async (id: string) => seen.push(id) > 0,
  snoozeStartupMessagesThisWeek: async () => false,
  reportUsageActivity: async () => false,
}

/**
 * Reduces the hook to one word on the page: 'splash', the title of the news, or 'window'.
 */
function Window({ ready, busy }: { ready: boolean; busy: boolean }) {
  const { splash, message } = useStartupMessage(ready, () => busy, desktop)
  return splash ? 'splash' : (message?.title ?? 'window')
}
/**
 * Another `key` makes React mount a new Window, while the module with its flag stays the same.
 */
const draw = (ready: boolean, { busy = false, key = 0 } = {}) =>
  act(() => root.render(<Window key={key} ready={ready} busy={busy} />))
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const shown = () => document.body.textContent

beforeEach(async () => {
  vi.useFakeTimers()
  // Each test is a start of the page of its own.
  vi.resetModules()
  ;({ useStartupMessage } = await import('./use-startup-message'))
  seen = []
  answer = async () => news
  root = createRoot(document.body)
})
afterEach(() => {
  act(() => root.unmount())
  vi.useRealTimers()
})

// At 1999 ms the hold of 2000 has one left. The answer is then published while `ready` is false,
// so the splash stays and nothing is marked as seen until `ready` returns.
test('the splash stays until all is ready; then the news', async () => {
  await draw(true)
  await wait(1999)
  expect(shown()).toBe('splash')
  await draw(false)
  await wait(3000)
  expect([shown(), seen]).toEqual(['splash', []])
  await draw(true)
  expect([shown(), seen]).toEqual(['News', ['news']])
})

test('an interface that is drawn anew shows neither splash nor news again', async () => {
  await draw(true)
  await wait(2000)
  expect(shown()).toBe('News')
  await draw(true, { key: 1 })
  expect([shown(), seen]).toEqual(['window', ['news']])
})

// An answer after 2100 ms misses the hold of 2000, and an expiry after 1500 ms has passed by the
// time of the decision, though the news was valid when it arrived.
test.each<[string, () => Promise<Announcement | null>, boolean]>([
  ['comes too late', () => new Promise((resolve) => void setTimeout(resolve, 2100, news)), false],
  [
    'has ended meanwhile',
    async () => ({ ...news, expiresAt: new Date(Date.now() + 1500).toISOString() }),
    false,
  ],
  ['finds music playing', async () => news, true],
])('news that %s is not used up', async (_, reply, busy) => {
  answer = reply
  await draw(true, { busy })
  await wait(3000)
  // Drawn again without `busy`: news that was dropped must not come back once the music has ended.
  await draw(true)
  expect([shown(), seen]).toEqual(['window', []])
})
