/*
 * Drives the lyrics client with real requests against a local test service that is opened and
 * ended around each test. Replies pushed to the service's queue take the place of its usual
 * answers, in the order of the requests. Time is a plain number that the tests move by hand, so
 * spacing and pauses are checked without waiting. Opening a client also begins a batch, which the
 * searches and tag lookups then belong to.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { OnlineLyricsRoutes } from '../../../../tests/harness/online-lyrics'
import { OnlineService, type ServiceReply } from '../../../../tests/harness/online-service'
import { networkRequester } from '../../online/requester'
import { OnlineLyrics, type OnlineLyricsOptions } from './online-lyrics'

const PAGE = 1
const BATCH = 'a'.repeat(32)
const QUERY = { title: '晴天', artist: '' }

let service: OnlineService
let lyrics: OnlineLyricsRoutes
/** Seconds. */
let now: number
beforeEach(async () => {
  lyrics = new OnlineLyricsRoutes(
    Array.from({ length: 8 }, (_, at) => ({ title: `晴天 ${at}`, artist: 'Choir', duration: 200 })),
  )
  service = await OnlineService.open(lyrics.routes)
  now = 0
})
afterEach(() => service.end())

function open(options: Partial<OnlineLyricsOptions> = {}) {
  const online = new OnlineLyrics({
    address: service.address,
    requester: () => networkRequester(fetch),
    allowed: () => true,
    readTags: async () => ({ title: 'Song' }),
    clock: () => now * 1000,
    ...options,
  })
  online.begin(PAGE, BATCH)
  return {
    online,
    search: (query: unknown = QUERY) => {
      // A second passes before each search, more than the 750 ms that must lie between two; tests
      // of the spacing itself call the client directly.
      now += 1
      return online.search(PAGE, BATCH, query)
    },
  }
}
const routes = () => service.requests.map(({ route }) => route.replace(/.*\//, ''))

test('a search sends title, artist and length, and answers the first five songs', async () => {
  const { search } = open()
  // The title goes out trimmed, while the length of 7201 and the media id must not go out at all.
  // A length of 200 does.
  const given = { title: ' 晴天 ', artist: '', duration: 7201, mediaId: 'secret' }
  expect(await search(given)).toMatchObject([0, 1, 2, 3, 4].map((at) => ({ title: `晴天 ${at}` })))
  expect(service.requests.at(-1)!.body).toEqual(QUERY)
  await search({ ...given, duration: 200 })
  expect(service.requests.at(-1)!.body).toEqual({ ...QUERY, duration: 200 })
  // One session serves both searches, because the batch keeps its token.
  expect(routes()).toEqual(['session', 'search', 'search'])
})

test('a session that has expired is opened anew, once for each search', async () => {
  const { search } = open()
  await search()
  lyrics.endSessions()
  expect(await search()).toHaveLength(5)
  lyrics.endSessions()
  // The first reply refuses the old token and the second hands out one that the service doesn't
  // know, so the second attempt fails as well and there is no third.
  service.next.push({ status: 401 }, { body: { token: 'x'.repeat(43) } })
  await expect(search()).rejects.toThrow('歌词会话已结束，请重新匹配')
  // The token was dropped by the failure before, so this reply meets a session request. It has 43
  // characters, but "+" is not among those allowed.
  service.next.push({ body: { token: `${'x'.repeat(42)}+` } })
  await expect(search()).rejects.toThrow('在线歌词会话暂未建立')
})

test.each<[string, ServiceReply]>([
  ['歌词服务暂时不可用，请稍后再试', { status: 503 }],
  ['在线歌词服务未完成请求', { status: 500 }],
  ['歌词应答格式异常', { body: 'songs' }],
  ['歌词应答格式异常', { body: {} }],
  ['无法连接在线歌词服务，请检查网络后重试', { status: 302, headers: { Location: '/' } }],
  ['无法连接在线歌词服务，请检查网络后重试', { body: 'x'.repeat(512 * 1024 + 1) }],
])('%s', async (message, reply) => {
  const { search } = open()
  // Gets the token first, so that the pushed reply answers a search and not the opening of a
  // session.
  await search()
  service.next.push(reply)
  await expect(search()).rejects.toThrow(message)
})

// A missing or zero wait becomes 60 seconds, a negative one 1, and a long one is cut to 360.
test.each([
  [undefined, 60],
  ['0', 60],
  ['-5', 1],
  ['1000', 360],
])(
  'a service that wants a pause of %s s is left alone for %d s, by later batches too',
  async (after, seconds) => {
    const { online, search } = open()
    service.next.push({ status: 429, ...(after && { headers: { 'Retry-After': after } }) })
    await expect(search()).rejects.toThrow(`请在 ${seconds} 秒后重试`)
    // Half a second is left, which the message rounds up to 1.
    now += seconds - 0.5
    // The pause belongs to the client and not to the batch, so closing doesn't lift it.
    online.close(PAGE, BATCH)
    expect(() => online.begin(PAGE, BATCH)).toThrow('请在 1 秒后重试')
    now += 0.5
    online.begin(PAGE, BATCH)
    expect(await search()).toHaveLength(5)
  },
)

test('searches keep their distance, and a batch is its page’s own', async () => {
  const { online, search } = open()
  await search()
  now += 0.5
  await expect(online.search(PAGE, BATCH, QUERY)).rejects.toThrow('歌词查询间隔过短')
  await expect(online.search(2, BATCH, QUERY)).rejects.toThrow('歌词匹配任务已结束')
  expect(() => online.begin(2, BATCH)).toThrow('已有歌词匹配任务')
  // Neither call fits the running batch, one by its id and the other by its page, so it lives on
  // and the queries below fail for their content.
  online.close(PAGE, 'b'.repeat(32))
  online.close(2)
  for (const query of [null, { title: ' ' }, { title: 'x'.repeat(121) }, { title: 'a\u0007b' }]) {
    await expect(search(query)).rejects.toThrow('歌词查询参数无效')
  }
})

test('closing ends the request that is under way', async () => {
  const { online, search } = open()
  service.next.push({ delayMs: 5000 })
  const searching = search()
  // The delay lets the request get under way; the abort must then read as an ended batch, not as a
  // failed connection.
  setTimeout(() => online.close(), 20)
  await expect(searching).rejects.toThrow('歌词匹配任务已结束')
  await expect(online.tags(PAGE, BATCH, 'f'.repeat(64))).rejects.toThrow('歌词匹配任务已结束')
})

test('tags are read one at a time, and a file without any fails nothing', async () => {
  const id = 'f'.repeat(64)
  const { online } = open({
    readTags: async (mediaId) => {
      if (mediaId !== id) throw new Error('no such file')
      return { title: 'Song' }
    },
  })
  const tags = (mediaId: string) => online.tags(PAGE, BATCH, mediaId)
  // The first call marks the batch as busy before the second one looks, which therefore gets an
  // empty answer at once instead of waiting.
  expect(await Promise.all([tags(id), tags(id)])).toEqual([{ title: 'Song' }, {}])
  expect(await Promise.all([tags('e'.repeat(64)), tags('F'.repeat(64))])).toEqual([{}, {}])
})

test('without a service, and while the window closes, there is nothing to begin', () => {
  // The error comes from the begin inside open, before any request is made.
  expect(() => open({ address: null })).toThrow('歌词匹配请求无效')
  expect(() => open({ allowed: () => false })).toThrow('歌词匹配请求无效')
})
