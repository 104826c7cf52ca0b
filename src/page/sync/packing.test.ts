import { expect, onTestFinished, test, vi } from 'vitest'
import { MAX_SETTINGS_CHARS } from '#shared/sync/frames'
import { pack, unpack } from './packing'

test('what is packed comes out as it was, also where a letter lies across two pieces', async () => {
  const text = Array.from({ length: 60_000 }, (_, at) => `字${at * 7919}`).join('')
  expect(await unpack(await pack(text))).toBe(text)
})

test('a few bytes that would fill the memory are refused before they do', async () => {
  let made = 0
  /** As a browser does it: all of a piece, before anybody reads. */
  class Inflating extends TransformStream<Uint8Array, Uint8Array> {
    constructor() {
      super({
        transform({ length }, stream) {
          made += length * 1000
          stream.enqueue(new Uint8Array(length * 1000))
        },
      })
    }
  }
  vi.stubGlobal('DecompressionStream', Inflating)
  onTestFinished(() => void vi.unstubAllGlobals())
  await expect(unpack(btoa('x'.repeat(300_000)))).rejects.toThrow('同步设置超出容量')
  expect(made).toBeLessThan(2 * MAX_SETTINGS_CHARS)
})
