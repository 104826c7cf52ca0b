import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Revised } from '#shared/online/records'
import { OnlineNewsRoutes } from '../../../tests/harness/online-news'
import { OnlineService } from '../../../tests/harness/online-service'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { decodeHelpContent } from './help-content'
import { fingerprint, pinnedContentKeys } from './keys'
import { networkRequester } from './requester'
import { SignedContent } from './signed-content'

const news = new OnlineNewsRoutes()
const publish = (revision: number, title: string) => {
  news.help = { revision, title, entries: [] }
}
let service: OnlineService
let file: string
let online: boolean
let changes: Revised[]
beforeEach(async () => {
  service = await OnlineService.open(news.routes)
  file = join(await temporaryFolder(), 'help.json')
  online = true
  changes = []
})
afterEach(() => service.end())

function start(pauseMs?: number, clock?: () => number) {
  const pinned = Object.entries(news.keys).map(([id, pem]) => [id, fingerprint(pem)!])
  const keys = pinnedContentKeys(news.keys, Object.fromEntries(pinned))
  return new SignedContent({
    initial: { revision: 0, title: 'built in', entries: [], versionLink: null },
    file,
    storage: new StateStorage({ platform: 'linux', log: () => {} }),
    url: `${service.address}/api/ombrix/v1/help-content`,
    request: networkRequester(fetch),
    online: () => online,
    decode: (envelope) => decodeHelpContent(envelope, keys),
    onChange: (content) => changes.push(content),
    ...(pauseMs !== undefined && { pauseMs }),
    ...(clock && { clock }),
  })
}
const title = async (content: ReturnType<typeof start>) => (await content.get()).title

test('only a higher revision takes the place of what is known, and it is there without a network', async () => {
  publish(0, 'first')
  const first = start()
  expect([await first.refresh(), await title(first), changes.length]).toEqual([true, 'first', 1])
  const refused: [number, string][] = [
    [0, 'changed'],
    [-1, 'broken'],
  ]
  for (const [revision, text] of refused) {
    publish(revision, text)
    const next = start()
    expect([await next.refresh(), await title(next)]).toEqual([false, 'first'])
  }
  publish(7, 'newer')
  expect(await start().refresh()).toBe(true)
  publish(6, 'replayed')
  expect(await start().refresh()).toBe(false)
  online = false
  expect(await title(start())).toBe('newer')
  expect(JSON.parse(await readFile(file, 'utf8')).etag).toMatch(/^"/)
})

test('it asks once in a run, or once in a while; a time without a network doesn’t count', async () => {
  publish(1, 'one')
  online = false
  let now = 0
  const content = start(1000, () => now)
  expect(await content.refresh()).toBe(false)
  online = true
  expect(await Promise.all([content.refresh(), content.refresh()])).toEqual([true, true])
  now = 999
  await content.refresh()
  expect(service.requests).toHaveLength(1)
  now = 1000
  expect([await content.refresh(), service.requests.length]).toEqual([false, 2])
  const once = start()
  await once.refresh()
  await once.refresh()
  expect(service.requests).toHaveLength(3)
})
