import { beforeEach, expect, test, vi } from 'vitest'
import { CARRIER, pack, unpack } from '#shared/host/messages'
import { createLink, type LinkEnd } from './link'

const BINDING = 'host'
let sent: string[]
let carried: string[]
let end: LinkEnd

const start = () => {
  Object.assign(globalThis, { [BINDING]: (text: string) => sent.push(text) })
  return createLink(
    { platform: 'linux', arch: 'x64', arguments: ['--a'], binding: BINDING, carrier: '/carrier.js' },
    () => ({ send: (text) => carried.push(text) }),
  )
}

beforeEach(() => {
  sent = []
  carried = []
  vi.spyOn(console, 'debug').mockImplementation((_name, given) => {
    end = given
  })
})

test('answers cross unchanged, and refusals with their prefix', async () => {
  const link = start()
  for (const value of [false, 0, '', null, undefined, { a: [1] }]) {
    const asked = link.request('ask', 'one', undefined)
    const { words, value: args } = unpack(sent.at(-1)!)
    expect(args).toEqual(['one'])
    end.receive(pack(['answer', words[0]!], value), true)
    expect(await asked).toEqual(value)
  }
  const refused = link.request('state:save')
  end.receive(pack(['refused', unpack(sent.at(-1)!).words[0]!], '磁盘已满'), true)
  await expect(refused).rejects.toThrow("Error invoking remote method 'state:save': Error: 磁盘已满")
})

test('a long answer comes in pieces', async () => {
  const link = start()
  const asked = link.request('ask')
  const text = pack(['answer', unpack(sent.at(-1)!).words[0]!], ['a long', 'text'])
  for (const [at, piece] of [...text].entries()) end.receive(piece, at === text.length - 1)
  expect(await asked).toEqual(['a long', 'text'])
})

test('page scripts find no way to the host', () => {
  start()
  expect(BINDING in globalThis).toBe(false)
})

test('a long message goes by the carrier, and so do the later ones of its channel', () => {
  const link = start()
  link.message('save', 'x'.repeat(100_000))
  link.message('save', 'short')
  link.message('other', 'short')
  const channels = (texts: string[]) => texts.map((text) => unpack(text).words[1])
  expect(channels(carried)).toEqual(['save', 'save'])
  expect(channels(sent)).toEqual([CARRIER, 'other'])
})

test('a handler that fails keeps no event from the others, and one that left hears nothing', () => {
  const reported = vi.fn()
  vi.stubGlobal('reportError', reported)
  const link = start()
  const heard: unknown[] = []
  link.on('event', () => {
    throw new Error('broken')
  })
  const leave = link.on('event', (value) => heard.push(value))
  end.receive(pack(['event', 'event'], [1]), true)
  leave()
  end.receive(pack(['event', 'event'], [2]), true)
  expect(heard).toEqual([1])
  expect(reported).toHaveBeenCalledTimes(2)
})
