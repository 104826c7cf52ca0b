import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { OutputProtectionDSP } from '../../src/worklets/output-protection/limiter'

const BLOCK = 128

test('the limiter allocates nothing, however long the show', () => {
  setFlagsFromString('--expose_gc')
  const collect = runInNewContext('gc') as () => void
  const dsp = new OutputProtectionDSP(48000, 32)
  const input = [0, 1].map((channel) =>
    Float32Array.from({ length: BLOCK }, (_, frame) => 1.5 * Math.sin(frame / (7 + channel))),
  )
  const output = [new Float32Array(BLOCK), new Float32Array(BLOCK)]
  const heapAfter = (blocks: number) => {
    for (let block = 0; block < blocks; block++) dsp.process(input, output, BLOCK)
    collect()
    return process.memoryUsage().heapUsed
  }
  heapAfter(1000)
  const early = heapAfter(1000)
  const started = performance.now()
  const late = heapAfter(1_000_000)
  const load = (performance.now() - started) / ((1_000_000 * BLOCK) / 48)
  console.log(
    `${late - early} bytes more after a million blocks of the limiter, at most 50000; ${(load * 100).toFixed(1)} % of a core at full work`,
  )
  expect(late - early).toBeLessThanOrEqual(50_000)
})
