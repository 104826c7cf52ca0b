import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PlayerApp } from '../harness/player-app'
import { chaseLtc, openDesk } from './desk'
import { lag, ltcSignal, type Reading, readLtc } from './signal'

/** The card plays by its own clock, and a sound input keeps what it hears for a while. */
const TOGETHER_MS = 150

let app: PlayerApp
beforeAll(async () => {
  app = await openDesk([{ name: 'song', cueIn: 10, cueOut: 40 }, { name: 'other' }])
  await chaseLtc(app, 'song')
})
afterAll(() => app?.end())

interface Heard {
  readonly song: readonly Reading[]
  readonly line: readonly Reading[]
}

/** Plays a line of timecode, one piece after the other, and records it beside the hall. */
async function roll(
  pieces: readonly Float32Array[],
  during: () => Promise<unknown> = async () => {},
): Promise<Heard> {
  const line = new Float32Array(pieces.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    line.set(piece, at)
    at += piece.length
  }
  const recording = app.sound.recordBoth(line.length / 48_000 + 1.5)
  const tape = app.sound.play('monitor', line)
  await during()
  const { main, monitor } = await recording
  await tape.ended
  return { song: readLtc(main), line: readLtc(monitor) }
}

const SILENCE = new Float32Array(48_000 * 2)

function expectFollowed({ song, line }: Heard, least: number): void {
  const late = lag(
    song.map(({ at, position }) => ({ at, position: position - 10 })),
    line,
  )
  expect(late.length).toBeGreaterThan(least)
  const right = late.filter((ms) => Math.abs(ms) <= TOGETHER_MS)
  expect(right.length / late.length, `late by ${[...new Set(late)].join(', ')} ms`).toBeGreaterThan(0.85)
}

test('an armed card begins on the beat, follows a jump, and rests after its end', async () => {
  // From before the card's start, then from its middle, then over its end.
  const heard = await roll([ltcSignal(4, -1), ltcSignal(3, 15), ltcSignal(3, 28)])
  expectFollowed(heard, 150)
  expect(heard.song.at(-1)!.position).toBeGreaterThan(39.5)
})

test('a signal that is lost stops the card, and one that is back takes it along again', async () => {
  const heard = await roll([ltcSignal(3, 5), SILENCE, ltcSignal(3, 12)])
  const gap = Math.max(...heard.song.map(({ at }, index) => at - (heard.song[index - 1]?.at ?? at)))
  expect(gap).toBeGreaterThan(0.7)
  expectFollowed(heard, 80)
})

test('nobody hears how stage displays are opened meanwhile', async () => {
  const { song } = await roll([ltcSignal(8, 2)], async () => {
    await app.page.waitForTimeout(2500)
    await app.click('Stage display')
    await app.page.waitForTimeout(1500)
    await app.click('Stage display')
  })
  const settled = song.slice(25)
  const steps = settled.slice(1).map(({ position }, at) => position - settled[at]!.position)
  expect(steps.filter((step) => Math.abs(step - 0.04) > 0.001)).toEqual([])
})

test('a command by hand ends it, and nothing comes back by itself', async () => {
  const { song } = await roll([ltcSignal(5, 3)], async () => {
    await app.page.waitForTimeout(2000)
    await app.press('Escape')
  })
  expect(song.at(-1)!.at).toBeLessThan(3.5)
  expect(await app.page.locator('.timecode-panel').count()).toBe(0)
})
