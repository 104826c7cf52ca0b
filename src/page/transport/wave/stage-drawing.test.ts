// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PlaybackClock } from '../../audio/clock'
import { createStageWaveClock } from '../../player/decks/stage-wave-clock'
import { attachStageWaveDrawing, type StageDrawingOptions } from './stage-drawing'
import { FULL_WAVEFORM } from './viewport'

const WIDTH = 400
let frame: HTMLElement
let layer: HTMLElement
let playhead: HTMLElement
let painted: string[]
let published: PlaybackClock
let smooth: ReturnType<typeof createStageWaveClock>
beforeEach(() => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  frame = document.createElement('div')
  layer = frame.appendChild(document.createElement('div'))
  playhead = layer.appendChild(document.createElement('i'))
  Object.defineProperty(layer, 'clientWidth', { value: WIDTH })
  painted = []
  published = new PlaybackClock()
  published.publish({ card: 30 }, 20)
  smooth = createStageWaveClock()
})
afterEach(() => void vi.unstubAllGlobals())

const attach = (options: Partial<StageDrawingOptions> = {}) =>
  attachStageWaveDrawing(
    {
      frame,
      playhead,
      layer,
      trackId: 'card',
      duration: 100,
      playbackRate: 2,
      viewport: () => FULL_WAVEFORM,
      hover: () => null,
      previewSeconds: null,
      isPlaying: false,
      positionOf: null,
      paintProgress: (percent, exact) => painted.push(`${percent}${exact ? '!' : ''}`),
      ...options,
    },
    smooth,
    published,
  )
const place = () => (playhead.style.visibility === 'visible' ? playhead.style.transform : 'hidden')

it('moves with the media, and is exact once it stands still', () => {
  const { dispose } = attach({ isPlaying: true })
  for (const seconds of [40, 41, 41, 41]) smooth.paint(() => seconds)
  expect(painted).toEqual(['20!', '40', '41', '41!'])
  expect([place(), frame.dataset.currentTime]).toEqual(['translateX(163px)', '00:20'])
  dispose()
  smooth.paint(() => 50)
  expect([painted.length, smooth.hasSubscribers()]).toEqual([4, false])
})

it('follows the published position of a paused card, or that of one card alone', () => {
  attach()
  published.setPrimary(25)
  expect(painted).toEqual(['20!', '25!'])
  painted = []
  attach({ positionOf: 'card' })
  published.setTrack('card', 35)
  expect(painted).toEqual(['30!', '35!'])
})

it('stays where a stopped card will start, and out of sight beyond the edge', () => {
  attach({ previewSeconds: 60, viewport: () => ({ start: 0.2, end: 0.4 }) })
  published.setPrimary(25)
  expect([painted, place()]).toEqual([['60!'], 'hidden'])
})

it('says when the pointer is near enough to take hold of the playhead', () => {
  let x = 90
  const drawing = attach({ hover: () => ({ trackId: 'card', ratio: 0, x, width: WIDTH }) })
  expect(frame.dataset.nearPlayhead).toBe('true')
  x = 91
  drawing.refreshHover()
  expect(frame.dataset.nearPlayhead).toBe('false')
})
