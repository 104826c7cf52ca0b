import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { type Connection, EncryptedChannel, MAX_BODY_BYTES, type Side } from './channel'

const key = randomBytes(32)
const id = 'ab'.repeat(16)

function open(side: Side, session = id) {
  const sent: string[] = []
  const connection = {
    readyState: 1,
    OPEN: 1,
    bufferedAmount: 0,
    send: (text: string) => void sent.push(text),
  }
  return { sent, connection, channel: new EncryptedChannel(connection as Connection, key, session, side) }
}

const changed = (text: string, change: (frame: { seq: number; data: string; tag: string }) => object) =>
  JSON.stringify({ ...JSON.parse(text), ...change(JSON.parse(text)) })

test('a message counts once, in its order, in its direction and in its session', () => {
  const host = open('host')
  const follower = open('client')
  for (const n of [1, 2, 3]) host.channel.send({ n })
  const [first, second, third] = host.sent as [string, string, string]
  expect(first).not.toContain('"n"')
  expect(follower.channel.receive(first)).toEqual({ n: 1 })

  const forged = [
    first,
    changed(second, ({ seq }) => ({ seq: seq + 1 })),
    changed(second, ({ data }) => ({ data: `${data[0] === 'A' ? 'B' : 'A'}${data.slice(1)}` })),
    changed(second, ({ tag }) => ({ tag: tag.toUpperCase() })),
    changed(second, ({ tag }) => ({ tag: tag.slice(2) })),
    'null',
  ]
  for (const text of forged) expect(() => follower.channel.receive(text)).toThrow()
  expect(() => host.channel.receive(second)).toThrow()
  expect(() => open('client', 'cd'.repeat(16)).channel.receive(second)).toThrow()

  expect(follower.channel.receive(third)).toEqual({ n: 3 })
  expect(() => follower.channel.receive(second)).toThrow()
})

test('what is too large, or would wait too long, is not sent', () => {
  const { channel, connection, sent } = open('host')
  const text = (length: number) => `"${'x'.repeat(length - 2)}"`
  expect([channel.sendFrame(text(MAX_BODY_BYTES)), channel.sendFrame(text(MAX_BODY_BYTES + 1))]).toEqual([
    true,
    false,
  ])
  connection.bufferedAmount = 512 * 1024 + 1
  expect([channel.sendFrame('{}'), channel.send({}), sent.length]).toEqual([false, true, 2])
  connection.bufferedAmount = 1024 * 1024 + 1
  expect(channel.send({})).toBe(false)
  expect(() => new EncryptedChannel(connection as Connection, key.subarray(1), id, 'host')).toThrow(
    'Invalid session',
  )
})
