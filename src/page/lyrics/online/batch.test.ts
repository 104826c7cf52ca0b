/*
 * Drives whole batch runs with a fake service and a clock that is moved by hand. `run` notes the
 * searches with their times, the groups that were bound or remembered, the reports and the
 * closing, and turns the outcome into either the final progress or the message of the error. The
 * tests then check spacing, grouping, pauses, failures and stopping against these notes.
 */
import { expect, test } from 'vitest'
import { type OnlineLyricsQuery, RATE_LIMITED } from '#shared/lyrics/online'
import { song } from '#shared/testing/cards'
import { fill } from '#shared/text/fill'
import { createTestEnv } from '../../testing/env'
import { matchOnlineBatch, type OnlineLyricsProgress, type OnlineLyricsRow } from './batch'

interface Run {
  names: readonly string[]
  /** What the service does for a title; by default it has every song. */
  answer?: (title: string) => unknown
  bind?: () => boolean
  /** Called with each title before it is searched. */
  before?: (title: string, stop: () => void) => void
}

async function run({ names, answer, bind = () => true, before }: Run) {
  const env = createTestEnv()
  const stop = new AbortController()
  const rows: OnlineLyricsRow[] = names.map((name) => ({
    projectId: 'show',
    track: song(name, { fileName: `Ann - ${name}.mp3`, duration: 200 }),
    linked: false,
  }))
  const searches: [title: string, at: number][] = []
  const bound: string[][] = []
  const missed: string[][] = []
  const reports: OnlineLyricsProgress[] = []
  let closed = 0
  const search = async ({ title, artist }: OnlineLyricsQuery) => {
    // Comes before the search is noted: when `before` throws, the search rejects like a failed
    // request and leaves no trace in `searches`.
    before?.(title, () => stop.abort())
    searches.push([title, env.now()])
    const found = { title, artist, duration: 200, hasTimestamps: true, raw: '[00:01]One\n[00:02]Two' }
    return answer ? answer(title) : [found]
  }
  let result: unknown
  // Not awaited, because the run waits on timers that stand still until the clock is advanced
  // below.
  void matchOnlineBatch({
    rows,
    transport: {
      search,
      close() {
        closed += 1
      },
    },
    signal: stop.signal,
    // The group is noted before the answer is given, so `bound` also holds groups that were
    // refused.
    bind: (changes) => {
      bound.push(changes.map(({ trackId }) => trackId))
      return bind()
    },
    report: (progress) => void reports.push(progress),
    remember: async (rows) => void missed.push(rows.map(({ track }) => track.id)),
    env,
  }).then(
    (progress) => {
      result = progress
    },
    (error: Error) => {
      result = error.message
    },
  )
  // Has to reach past the longest wait in these tests, a pause of 30,150 ms; otherwise `result`
  // would still be undefined.
  await env.advance(600)
  return { result, searches, bound, missed, reports, closed }
}
const songs = (count: number) =>
  Array.from({ length: count }, (_, at) => `Song ${String.fromCharCode(97 + at)}`)
const refuse = (message: string) => () => {
  throw new Error(message)
}

test('songs are searched at a distance, and bound in groups while the run goes on', async () => {
  const { result, searches, bound, closed } = await run({ names: songs(9) })
  expect(result).toEqual({ total: 9, done: 9, matched: 9, unmatched: 0, failed: 0 })
  // Four finds fill a group, so nine songs are handed over after the fourth, after the eighth and
  // at the end.
  expect(bound.map((group) => group.length)).toEqual([4, 4, 1])
  expect(searches.map(([, at]) => at - searches[0]![1])).toEqual(searches.map((_, at) => at * 850))
  expect(closed).toBe(1)
})

test('songs that the service doesn’t know are remembered; nameless ones cost no request', async () => {
  const { missed, searches } = await run({ names: [...songs(2), '01'], answer: () => [] })
  expect(missed).toEqual([[...songs(2), '01']])
  // An empty answer leads to a second query, so the two named songs cost two searches each and
  // '01' none.
  expect(searches).toHaveLength(4)
})

test('a pause that the service asks for is kept, once for each search', async () => {
  const pause = fill(RATE_LIMITED, [30])
  let refused = 0
  const { result, searches, reports } = await run({
    names: songs(1),
    // Refuses the first call alone; the retry of the same query gets an empty answer.
    answer: () => (refused++ === 0 ? refuse(pause)() : []),
  })
  expect(result).toMatchObject({ unmatched: 1 })
  // The 30 seconds asked for plus a margin of 150 ms, in place of the usual 850 ms.
  expect(searches[1]![1] - searches[0]![1]).toBe(30_150)
  expect(reports.some(({ retryAfter }) => retryAfter === 30)).toBe(true)
  // With each search refused, the retry gets no second pause: its error is thrown on, and the run
  // ends with the service's own text.
  expect((await run({ names: songs(3), answer: refuse(pause) })).result).toBe(pause)
})

test('one failure is passed over, two in a row end the run and keep what was found', async () => {
  const failing = (...titles: string[]) => ({
    names: songs(5),
    before: (title: string) => {
      if (titles.includes(title)) throw new Error('no network')
    },
  })
  // Song b succeeds in between and sets the count of failures in a row back to zero, so the run
  // reaches the end.
  expect((await run(failing('Song a', 'Song c'))).result).toMatchObject({ matched: 3, failed: 2 })
  const ended = await run(failing('Song b', 'Song c'))
  // Song a was still waiting in a group of one; it is handed over before the second error is
  // thrown.
  expect([ended.result, ended.bound]).toEqual(['no network', [['Song a']]])
  expect(ended.reports.at(-1)).toMatchObject({ done: 3, failed: 2 })
})

test('stopping keeps what was found, and no song counts as missing that was not looked for', async () => {
  const stopped = await run({
    names: songs(3),
    answer: (title) =>
      title === 'Song a'
        ? [{ title, artist: 'Ann', duration: 200, hasTimestamps: true, raw: '[00:01]One\n[00:02]Two' }]
        : [],
    // Stops in the middle of the search for Song b, whose empty answer then counts neither as done
    // nor as unmatched.
    before: (title, stop) => title === 'Song b' && stop(),
  })
  expect([stopped.bound, stopped.missed, stopped.result]).toEqual([
    [['Song a']],
    [],
    { total: 3, done: 1, matched: 1, unmatched: 0, failed: 0 },
  ])
})

test('a locked show ends the run', async () => {
  const { result, searches } = await run({ names: songs(9), bind: () => false })
  // The first full group is refused after four songs, one search each, and that error ends the run
  // at once instead of counting as a failed song.
  expect([result, searches.length]).toEqual(['当前演出已锁定，歌词匹配已停止', 4])
})
