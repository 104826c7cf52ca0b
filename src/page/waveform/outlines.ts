import type { WaveformDetail } from '#shared/media/waveform-detail'
import { displayHeight, readLevels } from './levels'
import { VisualCache } from './visual-cache'

/** The closed outline of a whole waveform, in a box 100 wide and 40 high whose middle line is at 20. */
export interface WaveformEnvelope {
  /** Path data; empty when there is nothing to draw. */
  readonly peak: string
  /** How far it reaches up and down. */
  readonly top: number
  readonly bottom: number
}

const MIB = 1024 * 1024
const decoded = new VisualCache<string, { peak: Float32Array }>(4 * MIB, 256)
const paths = new VisualCache<string, WaveformEnvelope>(6 * MIB, 256)
const overviews = new VisualCache<readonly number[], WaveformEnvelope>(2 * MIB, 192)

const MIDDLE = 20
const HALF_HEIGHT = 17.5
/** Silence keeps a thin line. */
const SLIVER = 0.25
const MIN_POINTS = 16

const NOTHING: WaveformEnvelope = { peak: '', top: MIDDLE, bottom: MIDDLE }
const SILENT = { peak: new Float32Array() }

/** The detail's levels, linear from 0 to 1; none when it can't be read. */
function decodeWaveformDetail(detail: Pick<WaveformDetail, 'bins' | 'peak'>): { peak: Float32Array } {
  const key = `${detail.bins}|${detail.peak}`
  const known = decoded.get(key)
  if (known) return known
  const peak = readLevels(detail)
  return peak ? decoded.set(key, { peak }, 2 * key.length + 4 * detail.bins) : SILENT
}

const round = (value: number) => Math.round(value * 100) / 100

export function areaPath(values: ArrayLike<number>): WaveformEnvelope {
  const count = values.length
  if (count === 0) return NOTHING
  const heights = Array.from(values, (value) => Math.max(SLIVER, displayHeight(value) * HALF_HEIGHT))
  const last = heights[count - 1]!
  const points = [
    ['0', heights[0]!] as const,
    ...heights.map((height, at) => [(((at + 0.5) / count) * 100).toFixed(2), height] as const),
    ['100', last] as const,
  ]
  const upper = points.map(([x, height]) => `${x} ${(MIDDLE - height).toFixed(2)}`)
  const lower = points.map(([x, height]) => `${x} ${(MIDDLE + height).toFixed(2)}`).reverse()
  const tallest = heights.reduce((most, height) => Math.max(most, height))
  return {
    peak: `M${[...upper, ...lower].join('L')}Z`,
    top: round(MIDDLE - tallest),
    bottom: round(MIDDLE + tallest),
  }
}

/** A detail at about `resolution` points, each the highest level of its stretch. */
export function waveformPaths(detail: WaveformDetail, resolution: number): WaveformEnvelope {
  const { bins } = detail
  const points = Math.max(MIN_POINTS, Math.min(bins, Math.round(resolution)))
  const key = `${bins}|${points}|${detail.peak}`
  const known = paths.get(key)
  if (known) return known
  const levels = decodeWaveformDetail(detail).peak
  if (levels.length === 0) return NOTHING
  const values = new Float32Array(points)
  for (let point = 0; point < points; point += 1) {
    const first = Math.floor((point * bins) / points)
    const end = Math.max(first + 1, Math.floor(((point + 1) * bins) / points))
    for (let bin = first; bin < end; bin += 1) values[point] = Math.max(values[point]!, levels[bin] ?? 0)
  }
  const envelope = areaPath(values)
  return paths.set(key, envelope, 2 * (key.length + envelope.peak.length) + 32)
}

/** Kept by the very list: a caller that makes a new one each time is not helped. */
export function overviewWaveformGeometry(overview: readonly number[]): WaveformEnvelope {
  const known = overviews.get(overview)
  if (known) return known
  const envelope = areaPath(overview)
  return overviews.set(overview, envelope, 8 * overview.length + 2 * envelope.peak.length + 32)
}
