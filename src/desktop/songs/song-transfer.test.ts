/*
 * Tries the song service from the outside: each test opens a service of its own, and most talk to
 * it over HTTP as a phone made from the invitation's URL. Such a phone keeps the key it was made
 * with, so a test can go on using it after its session was replaced or ended, and see it refused.
 * Where an outcome depends on when the server notices something, the test polls for it.
 */
import { randomBytes } from 'node:crypto'
import { readFile, writeFile } from 'node:fs/promises'
import { type IncomingHttpHeaders, request } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { SongTransferState, SongTurn } from '#shared/songs/records'
import { extractVideoAudio } from '../media/import/video-sound'
import { openLibrary } from '../media/testing/library'
import { ffmpegPath, makeTone } from '../media/testing/tones'
import { temporaryFolder } from '../testing/folder'
import { setLocale } from '../text/localization'
import { limits } from './inbox/room'
import type { SongTransferOptions } from './song-transfer'
import { LOOPBACK, openService } from './testing/service'

interface Ask {
  method?: string
  headers?: Record<string, string | number>
  body?: Buffer
}

interface Reply {
  status?: number | undefined
  headers: IncomingHttpHeaders
  body: Buffer
  json: () => unknown
}

/** A phone that has scanned the code: it knows the address and its key. */
function phoneOf(state: SongTransferState, mode: 'receive' | 'share') {
  // The key stands behind the equals sign of the URL's hash. Browsers don't send that part to a
  // server, so it has to travel in the Authorization header.
  const { origin, hash } = new URL(state[mode]!.urls[0]!)
  const Authorization = `Bearer ${hash.split('=')[1]}`
  const ask = (path: string, { method = 'GET', headers = {}, body }: Ask = {}) =>
    new Promise<Reply>((resolve, reject) => {
      // Without an agent each request gets a connection of its own, which suits a server that
      // takes one request per socket.
      const sent = request(
        origin + path,
        { method, agent: false, headers: { Authorization, ...headers } },
        (response) => {
          const parts: Buffer[] = []
          response.on('data', (part) => parts.push(part))
          response.on('error', reject)
          response.on('end', () => {
            const whole = Buffer.concat(parts)
            const { statusCode: status, headers } = response
            resolve({ status, headers, body: whole, json: () => JSON.parse(`${whole}`) })
          })
        },
      )
      sent.on('error', reject)
      // Given the whole body at once, Node sets Content-Length itself, and the upload takes its
      // size from there. Tests of unfinished uploads announce more than they send.
      sent.end(body)
    })
  const send = (name: string, body: Buffer, headers = {}) =>
    ask('/upload', { method: 'POST', body, headers: { 'X-Song-Name': encodeURIComponent(name), ...headers } })
  return { origin, ask, send }
}

test('a phone reads what it may send, sends a song, and a repeated song arrives once', async () => {
  const { transfer } = await openService()
  const state = await transfer.open('receive')
  // Opening again while phones may already have scanned the code must give the same invitation,
  // key included.
  expect((await transfer.open('receive')).receive).toEqual(state.receive)
  const phone = phoneOf(state, 'receive')
  expect(`${(await phone.ask('/')).body}`).toBe('index.html')
  expect((await phone.ask('/favicon.ico')).status).toBe(204)
  expect((await phone.ask('/upload')).json()).toEqual({
    maxSize: 512 * 1024 * 1024,
    extensions: ['.mp3', '.m4a'],
    videoExtensions: ['.mov'],
  })
  const song = randomBytes(100_000)
  const once = { 'X-Send-Id': 'ab'.repeat(16) }
  // The second round meets the finished receipt of the first and gets 201 without being stored, so
  // the inbox below holds one song.
  for (const _ of [1, 2]) expect((await phone.send('歌.mp3', song, once)).status).toBe(201)
  // One byte less under the same number: 99,999 against the 100,000 of the receipt, so it can't
  // pass for a repeat.
  expect((await phone.send('歌.mp3', song.subarray(1), once)).status).toBe(409)
  expect(transfer.snapshot().inbox).toMatchObject([{ name: '歌.mp3', size: 100_000 }])

  // So large that the refusal is likely decided while the phone still sends. It gets to read the
  // answer because the server takes the rest and throws it away.
  const refused = await phone.send('歌.pdf', Buffer.alloc(30_000_000))
  expect([refused.status, refused.json()]).toEqual([415, { error: '请选择支持的音频或视频，并检查文件名' }])
  // The header given here replaces the encoded name, and a lone percent sign can't be decoded.
  expect((await phone.send('%', song, { 'X-Song-Name': '%' })).status).toBe(400)
  expect((await phone.send('a.mp3', song, { 'X-Send-Id': 'AB' })).status).toBe(400)
})

test('phones learn when they may send, before they have sent anything', async () => {
  // With a single place for uploads, one song on its way is enough to make the others wait.
  const { transfer } = await openService({ policy: { ...limits, uploads: 1 } })
  const phone = phoneOf(await transfer.open('receive'), 'receive')
  const [first, second, third] = ['a', 'b', 'c'].map((letter) => letter.repeat(32))
  const turn = async (id?: string) => (await phone.ask(`/turn/${id}`)).json()
  expect(await turn(first)).toEqual({ before: 0, arrived: false })
  // The first is still in the line, so one stands before the second, and 1 isn't below the limit
  // of 1.
  expect(await turn(second)).toEqual({ before: 1, arrived: false })
  await phone.send('a.mp3', Buffer.alloc(10), { 'X-Send-Id': first })
  expect(await turn(first)).toEqual({ before: 0, arrived: true })
  expect(await turn(second)).toEqual({ before: 0, arrived: false })

  // It announces 1000 bytes and sends 10, so the upload stays under way and holds the only place.
  const endless = { 'X-Send-Id': second, 'Content-Length': 1000 }
  phone.send('b.mp3', Buffer.alloc(10), endless).catch(() => {})
  // Once the upload has begun, its song has left the line: the third has 0 before it there and 1
  // arriving, which makes 1. When the second asks again it comes in behind the third, so 1 and 1
  // make 2.
  await vi.waitFor(async () => expect(await turn(third)).toEqual({ before: 1, arrived: false }))
  // Its first attempt has broken off, and isn't given up yet.
  expect(await turn(second)).toMatchObject({ before: 2 })
})

test('a phone reads Chinese, also while the window speaks English', async () => {
  const { tools } = (await openLibrary()).library
  await setLocale('en')
  // Puts the language back for the tests that follow in this file.
  onTestFinished(() => setLocale('zh'))
  const extractAudio: SongTransferOptions['extractAudio'] = (video, options) =>
    extractVideoAudio(video, { ...options, foreign: tools.foreign, ffmpegPath })
  const { transfer } = await openService({ extractAudio })
  const phone = phoneOf(await transfer.open('receive'), 'receive')
  // The option -an leaves out any sound, so the video is valid but has nothing to take out.
  const picture = { with: '-f lavfi -i color=size=64x64:rate=5:duration=1', output: '-an' }
  const silent = await readFile(await makeTone(join(await temporaryFolder(), 'a.mov'), picture))
  const refused = await phone.send('a.mov', silent)
  expect([refused.status, refused.json()]).toEqual([422, { error: '此视频没有音轨，无法导入' }])
})

test('shared songs are fetched byte for byte, until they change or sharing ends', async () => {
  const { transfer, song } = await openService()
  const content = randomBytes(5_000_000)
  // The space, the umlaut and the apostrophe each need escaping in the download header.
  // encodeURIComponent leaves the apostrophe alone, so that one tests the extra replacement.
  const shared = await song("01 ö'.mp3", content)
  const phone = phoneOf(await transfer.open('share', async () => [shared]), 'share')
  expect(transfer.pinnedIds()).toEqual([shared.mediaId])
  const [offered] = (await phone.ask('/songs')).json() as [{ name: string; href: string }]
  expect(offered.name).toBe(shared.name)
  // The empty Authorization shows that the address of a song is enough to fetch it.
  const { headers, body } = await phone.ask(offered.href, { headers: { Authorization: '' } })
  expect(body.equals(content)).toBe(true)
  expect(headers['content-disposition']).toBe(
    `attachment; filename="audio.mp3"; filename*=UTF-8''01%20%C3%B6%27.mp3`,
  )
  // The file now has 1 byte instead of the 5,000,000 it was shared with, and the size is compared
  // before anything is sent.
  await writeFile(shared.path, 'x')
  expect((await phone.ask(offered.href)).status).toBe(410)
  expect((await phone.ask('/else')).status).toBe(404)

  // Sharing again makes a new session with new keys, even for the same song, so the old address is
  // refused.
  await transfer.open('share', async () => [shared])
  expect((await phone.ask(offered.href)).json()).toEqual({ error: '二维码已失效，请向音控师获取新码' })
  await expect(transfer.open('share', async () => [])).rejects.toThrow('一次请选择 1 至 64 首音乐')
  // The failed opening has also ended the sharing before it: the request gets no answer at all,
  // not even a refusal.
  await expect(phone.ask('/songs')).rejects.toThrow()
  expect(transfer.snapshot().share).toBeNull()
})

test.each([
  ['under another name', { Host: 'computer.local' }],
  ['from another page', { Origin: 'http://elsewhere' }],
  ['with an old key', { Authorization: `Bearer ${'0'.repeat(48)}` }],
])('who comes %s is refused, and after eight times not heard any more', async (_, headers) => {
  const { transfer } = await openService()
  const phone = phoneOf(await transfer.open('receive'), 'receive')
  for (let time = 0; time < 8; time += 1) {
    expect((await phone.ask('/upload', { headers })).status).toBe(403)
  }
  // This request carries the right headers, so the 429 comes only from the eight failures noted
  // for its address.
  expect((await phone.ask('/upload')).status).toBe(429)
})

test('phones of another network are refused', async () => {
  // The service is told of another address than the one the phone will connect to, so no entry
  // matches the connection's own end.
  const elsewhere = { ...LOOPBACK, address: '127.0.0.2' }
  const { transfer } = await openService({ network: { readEntries: () => [elsewhere] } })
  const state = await transfer.open('receive')
  const [url] = state.receive!.urls
  // The phone is pointed at the address that really answers. Its Host header follows from the same
  // URL and still fits, which leaves the network check as the one that refuses.
  const here = { ...state, receive: { ...state.receive!, urls: [url!.replace('127.0.0.2', '127.0.0.1')] } }
  expect((await phoneOf(here, 'receive').ask('/')).status).toBe(403)
})

test('three songs are fetched at once, and who comes fourth learns when it is his turn', async () => {
  const { transfer, song } = await openService()
  const shared = await song('a.mp3', randomBytes(100))
  const phone = phoneOf(await transfer.open('share', async () => [shared]), 'share')
  const [{ href }] = (await phone.ask('/songs')).json() as [{ href: string }]
  const ids = ['a', 'b', 'c', 'd'].map((letter) => letter.repeat(32))
  const before = async (id?: string) => ((await phone.ask(`/turn/${id}`)).json() as SongTurn).before
  // With 0, 1 and 2 others before them, each of the three still fits into the three places. The
  // fourth has 3 others, and 3 + 1 - 3 leaves 1 to wait for.
  for (const id of ids.slice(0, 3)) expect(await before(id)).toBe(0)
  expect(await before(ids[3])).toBe(1)
  // The turn in the address takes the first song out of the line as its download begins.
  expect((await phone.ask(`${href}?turn=${ids[0]}`)).status).toBe(200)
  // Two are left in the line, and 2 + 1 - 3 is 0. It polls because the phone may have read the
  // whole song before the server counts the answer off.
  await expect.poll(() => before(ids[3])).toBe(0)
})

test('without a network, or while nothing may open, no server stays behind', async () => {
  const alone = await openService({ network: { readEntries: () => [] } })
  await expect(alone.transfer.open('receive')).rejects.toThrow('请先连接 Wi-Fi')
  expect(alone.transfer.snapshot().receive).toBeNull()
  const closed = await openService({ allowed: () => false })
  await expect(closed.transfer.open('receive')).rejects.toThrow('当前无法开启传歌')
})

test('a stop cuts off an upload at once, and the next session meets no closing server', async () => {
  const { transfer } = await openService()
  const phone = phoneOf(await transfer.open('receive'), 'receive')
  const upload = phone.ask('/upload', {
    method: 'POST',
    headers: { 'X-Song-Name': 'a.mp3', 'Content-Length': 1000 },
    body: Buffer.alloc(10),
  })
  // The upload may fail before the test awaits it below, and a rejection that nobody handles by
  // then would count as an error of the run.
  upload.catch(() => {})
  await vi.waitFor(() => expect(transfer.snapshot().receive).not.toBeNull())
  // Not awaited, so that the next opening is asked for while the stop may still be closing the
  // server.
  const stopping = transfer.stop('receive')
  const next = transfer.open('receive')
  await expect(upload).rejects.toThrow()
  expect((await stopping).receive).toBeNull()
  expect((await phoneOf(await next, 'receive').ask('/upload')).status).toBe(200)
  // The song that was cut off after 10 of its 1000 bytes must not show up in the inbox.
  expect(transfer.snapshot().inbox).toEqual([])
})

test('a session ends by itself', async () => {
  // The short lifetime has to end the session, as nothing here calls stop.
  const { transfer, states } = await openService({ ttl: 60 })
  await transfer.open('receive')
  await vi.waitFor(() => expect(states.at(-1)!.receive).toBeNull())
  const revisions = states.map(({ revision }) => revision)
  // The set drops repeats and the sort puts them in order, so only revisions that grow with every
  // state come out equal.
  expect(revisions).toEqual([...new Set(revisions)].sort((one, other) => one - other))
})
