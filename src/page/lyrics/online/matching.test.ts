/*
 * Drives the matching of one view through a bridge with canned answers and reads the result from
 * its state, the bound tracks and the channels asked. `open` brings a view to the point where a
 * run can start: shown, its songs' digests learned, its history read. Each test then runs, stops
 * or starves the matching by replacing single answers.
 */
import { expect, test, vi } from 'vitest'
import type { LyricBindingChange } from '#shared/lyrics/bindings'
import { song } from '#shared/testing/cards'
import { type Answers, createJoinedBridge } from '../../bridge/joined'
import { createTestEnv } from '../../testing/env'
import type { OnlineLyricsRow } from './batch'
import { createOnlineMatching } from './matching'

/**
 * Its file name splits at the spaced dash: "Ann - Known.mp3" gives the artist Ann and the title
 * Known, so `shouldReadOnlineLyricsTags` is false for it.
 */
const row = (name: string): OnlineLyricsRow => ({
  projectId: 'show',
  track: song(name, { fileName: `Ann - ${name}.mp3`, duration: 200 }),
  linked: false,
})
const counts = { linked: 0, remembered: 0, total: 2 }
const raw = '[00:01]One\n[00:02]Two'

async function open(answers: Answers = {}) {
  const env = createTestEnv()
  const bound: string[] = []
  // `answers` is spread last, so a test replaces just the defaults it names.
  const { bridge, asked } = createJoinedBridge({
    'ombrixOnlineLyrics.history': () => [],
    'ombrixOnlineLyrics.begin': () => true,
    'ombrixOnlineLyrics.close': () => {},
    'ombrixOnlineLyrics.remember': () => true,
    'ombrixOnlineLyrics.search': (_, { title }) =>
      title === 'Known' ? [{ title, artist: 'Ann', duration: 200, hasTimestamps: true, raw }] : [],
    ...answers,
  })
  const matching = createOnlineMatching({
    bridge: bridge.ombrixOnlineLyrics,
    env,
    commit: (changes: readonly LyricBindingChange[]) => {
      bound.push(...changes.map(({ trackId }) => trackId))
      return true
    },
  })
  matching.show({ scopeKey: 'one', locked: false })
  const rows = [row('Known'), row('Strange')]
  // Without digests `remember` finds no keys and returns before it asks the bridge.
  await matching.learn(rows)
  // Null passes too, which the case without a service relies on.
  await vi.waitFor(() => expect(matching.state.get().history).toBeDefined())
  const sent = () => asked.map(([channel]) => channel.replace('online-lyrics:', ''))
  return { matching, env, rows, bound, asked, sent, state: matching.state.get }
}

test('a run binds what it finds and remembers what the service doesn’t know', async () => {
  const { matching, env, rows, bound, asked, state } = await open()
  void matching.start(rows, counts)
  await env.advance(5)
  await vi.waitFor(() => expect(state().running).toBe(false))
  expect([bound, state().batch?.progress]).toEqual([
    ['Known'],
    { total: 2, done: 2, matched: 1, unmatched: 1, failed: 0 },
  ])
  // An asked entry holds the channel first and its arguments after it, so [1] is the list of keys.
  const [remembered] = asked.filter(([channel]) => channel === 'online-lyrics:remember')
  expect(state().history).toEqual(new Set(remembered![1] as string[]))
  // Digests keep the order of the rows, so the second key belongs to Strange.
  expect(remembered![1]).toEqual([state().digests.get([...state().digests.keys()][1]!)])
})

// The first two leave the job in place, so its end writes the message; the others drop the job
// before they abort, and the message stays empty.
test.each<[string, string, (matching: Awaited<ReturnType<typeof open>>['matching']) => void]>([
  ['the operator', '匹配已停止，可继续上次进度', (matching) => matching.stop()],
  ['a lock', '匹配已停止，可继续上次进度', (matching) => matching.show({ scopeKey: 'one', locked: true })],
  ['another view', '', (matching) => matching.show({ scopeKey: 'two', locked: false })],
  ['the end of the view', '', (matching) => matching.dispose()],
])('%s stops a run at once', async (_, message, stop) => {
  // As the desktop half does it: closing a batch ends its search.
  let end = (_error: Error) => {}
  const { matching, env, rows, sent, state } = await open({
    'ombrixOnlineLyrics.search': () => new Promise((_resolve, reject) => (end = reject)),
    'ombrixOnlineLyrics.close': () => end(new Error('歌词匹配任务已结束')),
  })
  const run = matching.start(rows, counts)
  await env.advance(0.1)
  // Stopping before the search is pending would leave `end` without a promise to reject.
  await vi.waitFor(() => expect(sent()).toContain('search'))
  stop(matching)
  await run
  // A size of 0 shows that an interrupted song is not remembered as unmatched.
  expect([state().message, state().history?.size]).toEqual([message, 0])
})

test('without a service there is nothing to show, and an unreadable history stops nobody', async () => {
  expect((await open({ 'ombrixOnlineLyrics.history': () => null })).state().history).toBeNull()
  // A failed read falls back to an empty set, not null, since null would hide the action.
  const { state } = await open({
    'ombrixOnlineLyrics.history': () => {
      throw new Error('歌词匹配记录暂不可用')
    },
  })
  expect([state().history, state().warning]).toEqual([new Set(), '暂时无法读取上次歌词搜索进度'])
})
