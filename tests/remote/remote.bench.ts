import { once } from 'node:events'
import { createServer } from 'node:http'
import { connect } from 'node:net'
import { afterAll, beforeAll, expect } from 'vitest'
import { openServer } from '../../src/desktop/lan/server'
import type { ProRemote } from '../../src/desktop/remote/service'
import { makeService, published } from '../../src/desktop/remote/testing/service'
import { compare } from '../harness/bench'

const track = (_: unknown, at: number) => ({
  ...{ id: `card-${at}`, name: `A song with a name ${at}`, duration: 180 },
  ...{ rate: 1, categoryId: 'all', categoryOrder: at, hasPlayed: false },
})

/** The desktop half with a show of so many cards, which the page has published. */
function serviceWith(cards: number) {
  // A clock that runs fast, so that no phone asks too often.
  let now = Date.now()
  const { remote } = makeService({
    now: () => {
      now += 10
      return now
    },
  })
  const tracks = Array.from({ length: cards }, track)
  remote.publishState(published({ categories: [{ id: 'all', name: 'All' }], tracks }))
  return remote
}

const { tracks, categories, projects, textCues, ...clock } = published({ position: 12.5, isPlaying: true })
const message = JSON.stringify(clock)
const push = (remote: ProRemote) => () => {
  for (let times = 0; times < 10_000; times++) remote.publishState(JSON.parse(message))
}

compare({
  name: 'taking a push in which only the clock moved, with 3,000 cards, beside one with 30',
  atMost: 1.5,
  rounds: 9,
  ours: push(serviceWith(3000)),
  yardstick: push(serviceWith(30)),
})

const POLLS = 2000

/** Asks often over one connection, as browsers keep it; answers the last text. */
async function poll(link: URL, times: number): Promise<string> {
  const socket = connect({ host: link.hostname, port: Number(link.port), noDelay: true })
  const token = link.hash.replace('#token=', '')
  const lines = [
    'GET /api/state?transport=1 HTTP/1.1',
    `Host: ${link.host}`,
    `Authorization: Bearer ${token}`,
  ]
  let answer = ''
  for (let time = 0; time < times; time++) {
    socket.write(`${lines.join('\r\n')}\r\n\r\n`)
    // It is short enough to come in one piece.
    answer = String((await once(socket, 'data'))[0])
  }
  socket.destroy()
  return answer.split('\r\n\r\n')[1]!
}

let remote: ProRemote
let bare: Awaited<ReturnType<typeof openServer>>
let link: URL
let bareLink: URL

beforeAll(async () => {
  remote = serviceWith(3000)
  link = new URL((await remote.start()).lanUrls[0]!)
  const answer = await poll(link, 1)
  expect(JSON.parse(answer)).toMatchObject({ partial: true, available: true })
  const server = createServer((_request, response) => response.end(answer))
  bare = await openServer(server, { address: '0.0.0.0', port: 0, answersNonsense: false })
  bareLink = new URL(`http://${link.hostname}:${bare.port}`)
})
afterAll(() => Promise.all([remote?.end(), bare?.close()]))

compare({
  name: 'answering a phone that asks for the transport, beside a bare server with the same text',
  atMost: 2,
  rounds: 9,
  ours: () => poll(link, POLLS),
  yardstick: () => poll(bareLink, POLLS),
})
