// @vitest-environment jsdom
import { act, Profiler } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import type { LyricsDocument } from '#shared/lyrics/records'
import { playbackClock } from '../../audio/clock'
import { createPage } from '../../testing/draw'
import { go } from '../../testing/player'
import { MonitorLyrics } from './lyrics'

const words = (time: number, ...texts: string[]) => texts.map((text, at) => ({ time: time + at, text }))
const song: LyricsDocument = {
  version: 1,
  id: 'song',
  fileName: 'song.lrc',
  offsetMs: 0,
  lines: [
    { time: 10, text: 'Sing it loud', words: words(10, 'Sing ', 'it ', 'loud') },
    { time: 20, text: '' },
    { time: 30, text: 'Good night' },
  ],
}

vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

let end = async () => {}
afterEach(() => end())

async function open(fields: Partial<Parameters<typeof MonitorLyrics>[0]> = {}) {
  const page = createPage(await go({ cards: [{ name: 'song' }] }))
  end = page.end
  let drawings = 0
  const props = { lyrics: song, trackId: 'song', textScale: 100, trimMs: 0, playbackRate: 1, playing: true }
  playbackClock.setPrimary(0)
  await page.draw(
    <Profiler
      id="lyrics"
      onRender={() => {
        drawings += 1
      }}
    >
      <MonitorLyrics {...props} {...fields} />
    </Profiler>,
  )
  const rows = () =>
    [...document.querySelectorAll('.monitor-lyrics > p')].map((row) => row.textContent!.trim())
  const sung = () => document.querySelectorAll('[data-sung="true"]').length
  const at = async (seconds: number) => {
    await act(async () => playbackClock.setPrimary(seconds))
    return [...rows(), sung()]
  }
  return { rows, at, drawings: () => drawings }
}

it('shows the line to come before it is sung, with the silence in its place', async () => {
  const { rows, at } = await open()
  expect(rows()).toEqual(['', '前奏 · 等待歌词', 'Sing it loud'])
  expect(await at(9.4)).toEqual(['', '前奏 · 等待歌词', 'Sing it loud', 0])
  // Half a second early.
  expect(await at(9.5)).toEqual(['', 'Sing it loud', '', 1])
  expect(await at(25)).toEqual(['Sing it loud', '间奏', 'Good night', 0])
})

it('is drawn once for each line and never for a word, forwards and back', async () => {
  const { at, drawings } = await open()
  await at(9.5)
  const before = drawings()
  const seen = []
  for (const seconds of [10.5, 11.5, 12.5, 10, 9.6]) seen.push((await at(seconds)).at(-1))
  expect([seen, drawings()]).toEqual([[2, 3, 3, 1, 1], before])
  await at(40)
  expect(drawings()).toBe(before + 1)
})

it('comes earlier at twice the speed, and when the board is set so', async () => {
  const { at } = await open({ playbackRate: 2, trimMs: -1000 })
  expect((await at(6.9))[1]).toBe('前奏 · 等待歌词')
  expect((await at(7))[1]).toBe('Sing it loud')
})
