// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { AudioTrack } from '#shared/show/records'
import { song } from '#shared/testing/cards'
import { PlaybackClock } from '../../audio/clock'
import { createPage } from '../../testing/draw'
import { go } from '../../testing/player'
import { BoardClock } from './clock'
import { type ClockPainting, paintBoardClocks } from './clock-painter'

async function open(card: Partial<AudioTrack> | null, fields: Partial<ClockPainting> = {}) {
  const clock = new PlaybackClock()
  const painting = {
    track: card && song('a', card),
    isPlaying: true,
    precise: false,
    covered: false,
    ...fields,
  }
  const page = createPage(await go())
  await page.draw(
    <>
      <BoardClock kind="elapsed" precise={painting.precise} />
      <BoardClock kind="remaining" precise={painting.precise} />
      <div className="board-wave" />
    </>,
  )
  const board = document.body
  const stop = paintBoardClocks(board, painting, clock)
  const shown = () => [...board.querySelectorAll('.digits')].map(({ textContent }) => textContent)
  const at = (seconds: number) => {
    clock.setPrimary(seconds)
    return [...shown(), board.dataset.ending]
  }
  const played = () => document.querySelector<HTMLElement>('.board-wave')!.style.getPropertyValue('--played')
  return { clock, at, shown, played, stop }
}

const RANGE = { duration: 120, cueIn: 30, cueOut: 90 }

it.each<[string, Partial<AudioTrack> | null, Partial<ClockPainting>, number, unknown[]]>([
  ['in real seconds of a faster card', { ...RANGE, playbackRate: 1.5 }, {}, 60, ['00:20', '−00:20', 'false']],
  ['no second too much', { duration: 20, cueIn: 1.1, cueOut: 16.1 }, {}, 1.1, ['00:00', '−00:15', 'true']],
  ['nothing without a card', null, {}, 5, ['00:00', '−00:00', 'false']],
  ['thousandths', RANGE, { precise: true }, 30.8, ['00:00.800', '−00:59.200', 'false']],
  [
    'an end without a warning while it is paused',
    RANGE,
    { isPlaying: false },
    80,
    ['00:50', '−00:10', 'false'],
  ],
])('shows %s', async (_, card, fields, seconds, expected) => {
  const { at } = await open(card, fields)
  expect(at(seconds)).toEqual(expected)
})

it('rests while its window is hidden, and is right at once when that is seen again', async () => {
  const { clock, at, shown, played, stop } = await open(RANGE)
  const show = async (visible: boolean) => {
    document.documentElement.setAttribute('data-pro-window-visible', String(visible))
    await new Promise((resolve) => setTimeout(resolve))
  }
  expect([at(60)[0], played(), clock.fromAfar.get()]).toEqual(['00:30', '50', 1])
  await show(false)
  expect([at(84)[0], clock.fromAfar.get()]).toEqual(['00:30', 0])
  await show(true)
  expect([shown()[0], played()]).toEqual(['00:54', '70'])
  stop()
  expect(clock.fromAfar.get()).toBe(0)
})
