/*
 * Checks openServer over real loopback connections. The clients are bare sockets that write their
 * requests as text, so a request can break off halfway or be no HTTP at all. What a client
 * received becomes known when its connection closes, so an awaited answer also proves that the
 * connection ended.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { connect, type Socket } from 'node:net'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { openServer } from './server'

/**
 * The empty error listener matters: a destroyed connection may end in a reset, which would
 * otherwise be thrown as an unhandled error. A close follows an error too, so the promise still
 * resolves.
 */
const answerTo = (socket: Socket) =>
  new Promise<string>((resolve) => {
    let text = ''
    socket.setEncoding('utf8').on('data', (piece) => {
      text += piece
    })
    socket.on('error', () => {}).on('close', () => resolve(text))
  })

test('a server with an upgraded, a half-sent and a waiting connection closes at once', async () => {
  const server = createServer(() => {})
  const reached: string[] = []
  server.on('upgrade', (_request, socket) => {
    reached.push('upgraded')
    socket.write('HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: test\r\n\r\n')
  })
  server.on('request', ({ url }) => reached.push(url!))
  const { port, close } = await openServer(server, { address: '127.0.0.1', port: 0, answersNonsense: true })
  // The half-sent body still reaches the handler, which runs once the headers are complete. The
  // last request breaks off within its headers, so it reaches none and is missing from the three
  // names below.
  const requests = [
    'GET / HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: test\r\n\r\n',
    'POST /half HTTP/1.1\r\nHost: a\r\nContent-Length: 100\r\n\r\nhalf',
    'GET /waiting HTTP/1.1\r\nHost: a\r\n\r\n',
    'GET /head HTTP/1.1\r\nHo',
  ]
  const ends = requests.map((request) => {
    const socket = connect(port, '127.0.0.1')
    socket.write(request)
    return answerTo(socket)
  })
  await expect.poll(() => reached.toSorted()).toEqual(['/half', '/waiting', 'upgraded'])

  const started = performance.now()
  await Promise.all([close(), ...ends])
  expect(performance.now() - started).toBeLessThan(1000)
  // Node hands the callback an error when the server is already closed; close ignores it and
  // resolves again.
  await close()
})

test.each([
  [true, 'HTTP/1.1 400 Bad Request\r\n\r\n'],
  [false, ''],
])('nonsense ends its connection, with an answer: %s', async (answersNonsense, answer) => {
  const server = createServer()
  const { port, close } = await openServer(server, { address: '127.0.0.1', port: 0, answersNonsense })
  const socket = connect({ port, host: '127.0.0.1', allowHalfOpen: true })
  const answered = answerTo(socket)
  // Without this wait, the count of 0 below could be the one from before the connection arrived.
  await once(server, 'connection')
  socket.write('nonsense\r\n\r\n')
  // The client keeps its own half open.
  const connections = () => promisify(server.getConnections.bind(server))()
  await expect.poll(connections).toBe(0)
  socket.end()
  expect(await answered).toBe(answer)
  await close()
})

test('a connection that was opened in advance ends without an answer that its first request would read', async () => {
  // A silent connection runs out after 50 ms, which Node notices at its next check, each 20 ms
  // apart.
  const server = createServer({ headersTimeout: 50, connectionsCheckingInterval: 20 })
  const { port, close } = await openServer(server, { address: '127.0.0.1', port: 0, answersNonsense: true })
  expect(await answerTo(connect(port, '127.0.0.1'))).toBe('')
  await close()
})

test('a server that finds its port taken can have another one', async () => {
  const listening = { address: '127.0.0.1', port: 0, answersNonsense: true } as const
  const first = await openServer(createServer(), listening)
  const server = createServer((_request, response) => response.end('here'))
  await expect(openServer(server, { ...listening, port: first.port })).rejects.toMatchObject({
    code: 'EADDRINUSE',
  })
  // The failed attempt rejected before openServer added its listeners, so the same server carries
  // none twice.
  const second = await openServer(server, listening)
  expect(await (await fetch(`http://127.0.0.1:${second.port}`)).text()).toBe('here')
  await Promise.all([first.close(), second.close()])
})
