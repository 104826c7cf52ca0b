import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { frame } from './frames'

let frames: ((now: number) => void)[]
beforeEach(() => {
  frames = []
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => frames.push(run))
  vi.stubGlobal('reportError', () => {})
})
afterEach(() => void vi.unstubAllGlobals())

it('runs everything of a frame together, and what is asked for meanwhile in the next one', () => {
  const seen: string[] = []
  frame((now) => {
    seen.push(`first ${now}`)
    cancel()
    frame(() => seen.push('next'))
    throw new Error('one view fails')
  })
  const cancel = frame(() => seen.push('cancelled'))
  frame(() => seen.push('last'))
  expect(frames).toHaveLength(1)
  frames.shift()!(5)
  expect([seen, frames.length]).toEqual([['first 5', 'last'], 1])
  frames.shift()!(6)
  expect(seen).toEqual(['first 5', 'last', 'next'])
})
