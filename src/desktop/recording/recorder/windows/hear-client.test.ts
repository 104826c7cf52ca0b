import { setImmediate as soon } from 'node:timers/promises'
import koffi from 'koffi'
import { expect, test } from 'vitest'
import { type Address, releasedWith } from './com'
import { hearClient } from './hear-client'

const IN_USE = 0x8889000a | 0
const GONE = 0x88890004 | 0
const SILENT = 2

/** What somebody still holds. */
const held = new Set<string>()

type Type = Parameters<typeof koffi.sizeof>[0]
type Method = (self: Address, ...given: Address[]) => number

/** An object like those of Windows; each method stands at its place, with what it is given. */
function objectWith(name: string, methods: Record<number, [given: Type[], does: Method]>): Address {
  const table = koffi.alloc('void *', 15)
  const release: Method = () => Number(!held.delete(name))
  for (const [place, [given, does]] of Object.entries({ 2: [[], release] as const, ...methods })) {
    const type = koffi.proto(null, 'int32_t', ['void *', ...given])
    koffi.encode(table, 8 * Number(place), 'void *', koffi.register(does, koffi.pointer(type)))
  }
  const object = koffi.alloc('void *', 1)
  koffi.encode(object, 'void *', table)
  held.add(name)
  return object
}

/** Hears an output that plays two frames, sends a silent packet with old bytes in it, and is pulled out. */
function hear({ start = 0 } = {}) {
  const memory = koffi.alloc('float', 4)
  koffi.encode(memory, 'float', [0.1, 0.2, 0.3, 0.4], 4)
  const marks = [0, SILENT]
  const capture = objectWith('capture', {
    3: [
      ['void *', 'void *', 'void *', 'void *', 'void *'],
      (_, data, frames, flags, __, time) => {
        const mark = marks.shift()
        if (mark === undefined) return GONE
        koffi.encode(data!, 'void *', memory)
        koffi.encode(frames!, 'uint32_t', 2)
        koffi.encode(flags!, 'uint32_t', mark)
        koffi.encode(time!, 'uint64_t', process.hrtime.bigint() / 100n)
        return 0
      },
    ],
    4: [['uint32_t'], () => 0],
  })
  const client = objectWith('client', {
    10: [[], () => start],
    14: [
      ['void *', 'void *'],
      (_, __, made) => {
        koffi.encode(made!, 'void *', capture)
        return 0
      },
    ],
  })
  const heard: number[] = []
  const end = hearClient(
    (scope) => ({
      client: releasedWith(scope, client),
      format: { rate: 48_000, channels: 2 },
      more: () => soon(),
    }),
    { onFormat: () => {}, onFrames: (samples) => heard.push(...samples) },
    new AbortController().signal,
  )
  return { end, heard }
}

test('an output that is pulled out has brought all that it played, and nothing is held any longer', async () => {
  const { end, heard } = hear()
  expect(held).toEqual(new Set(['client', 'capture']))
  expect(await end).toBe('moved')
  expect(heard.map((sample) => Number(sample.toFixed(3)))).toEqual([0.1, 0.2, 0.3, 0.4, 0, 0, 0, 0])
  expect(held).toEqual(new Set())
})

test('an output that can’t be heard says why, and nothing is held either', async () => {
  await expect(hear({ start: IN_USE }).end).rejects.toThrow('独占')
  expect(held).toEqual(new Set())
})
