import type { DesktopBridge } from '#shared/bridge/table'
import { mediaIdOfAddress } from '#shared/media/address'
import { WAVEFORM_OVERVIEW_VALUES, type WaveformDetail } from '#shared/media/waveform-detail'
import type { AudioHost, PageEnv } from '../env'
import { normalizePeaks } from './peaks'
import { readWavWaveform } from './wav-waveform'

/** What the page decodes itself, when nobody else can. */
const MAX_SECONDS = 600
const MAX_BYTES = 32 * 1024 * 1024
/** Samples that are read of each value and channel. */
const SAMPLES_PER_BIN = 96
const UNREADABLE = '无法读取波形数据'

export interface CachedWaveform {
  readonly waveform: number[]
  readonly waveformDetail?: WaveformDetail
}

export interface Waveforms {
  /** What the desktop side remembers of a stored file; nothing is decoded. */
  readCachedWaveform(src: string): Promise<CachedWaveform | null>
  /** Peaks from 0 to 1, or none when the file is too long, too large or not to be read in the background. */
  extractWaveform(
    src: string,
    bins?: number,
    durationSeconds?: number,
    options?: { background?: boolean },
  ): Promise<number[]>
}

const isOverview = (values: unknown): values is number[] =>
  Array.isArray(values) &&
  values.length === WAVEFORM_OVERVIEW_VALUES &&
  values.every((value) => typeof value === 'number' && value >= 0 && value <= 1)

export function createWaveforms(host: {
  audio: Pick<AudioHost, 'newContext'>
  env: Pick<PageEnv, 'timer'>
  desktop: Pick<DesktopBridge, 'ombrixDesktop'> | undefined
}): Waveforms {
  const desktop = host.desktop?.ombrixDesktop
  let last: Promise<unknown> = Promise.resolve()

  async function extract(
    src: string,
    bins: number,
    duration: number,
    background: boolean,
  ): Promise<number[]> {
    const mediaId = mediaIdOfAddress(src)
    if (mediaId && desktop && bins === WAVEFORM_OVERVIEW_VALUES) {
      const levels = await desktop.getAudioWaveform(mediaId, { background }).catch(() => null)
      if (isOverview(levels)) return levels
    }
    if (background && mediaId && desktop) return []
    const drawn = await readWavWaveform(await fetchAudio(src), host.env, bins).catch(() => null)
    if (drawn) return drawn
    if (duration > MAX_SECONDS) return []
    const data = await fetchWithin(src)
    return data ? decode(host.audio, data, bins) : []
  }

  return {
    async readCachedWaveform(src) {
      const mediaId = mediaIdOfAddress(src)
      const cached = mediaId && (await desktop?.getCachedAudioWaveform(mediaId).catch(() => null))
      if (!cached || !isOverview(cached.waveform)) return null
      return { waveform: cached.waveform, ...(cached.detail && { waveformDetail: cached.detail }) }
    },

    extractWaveform(src, bins = WAVEFORM_OVERVIEW_VALUES, durationSeconds = 0, { background = false } = {}) {
      const own = last.then(() => extract(src, bins, durationSeconds, background))
      // One at a time, whatever became of the one before.
      last = own.catch(() => {})
      return own
    },
  }
}

async function fetchAudio(src: string): Promise<Response> {
  const response = await fetch(src)
  if (!response.ok) throw new Error(UNREADABLE)
  return response
}

async function fetchWithin(src: string): Promise<ArrayBuffer | null> {
  const response = await fetchAudio(src)
  if (Number(response.headers.get('content-length')) > MAX_BYTES) {
    await response.body?.cancel()
    return null
  }
  const data = await response.arrayBuffer()
  return data.byteLength > MAX_BYTES ? null : data
}

async function decode(
  audio: Pick<AudioHost, 'newContext'>,
  data: ArrayBuffer,
  bins: number,
): Promise<number[]> {
  const context = audio.newContext({ latencyHint: 'playback' })
  try {
    const sound = await context.decodeAudioData(data)
    const channels = Array.from({ length: sound.numberOfChannels }, (_, at) => sound.getChannelData(at))
    return normalizePeaks(
      Array.from({ length: bins }, (_, bin) => {
        const from = Math.floor((bin / bins) * sound.length)
        const to = Math.max(from + 1, Math.floor(((bin + 1) / bins) * sound.length))
        return peak(channels, from, to)
      }),
    )
  } finally {
    await context.close().catch(() => {})
  }
}

function peak(channels: readonly Float32Array[], from: number, to: number): number {
  const step = Math.max(1, Math.floor((to - from) / SAMPLES_PER_BIN))
  let highest = 0
  for (const samples of channels) {
    for (let at = from; at < to; at += step) {
      const sample = Math.abs(samples[at] ?? 0)
      // A damaged file may hold samples that are no numbers: they must not reach the saved library.
      if (Number.isFinite(sample) && sample > highest) highest = sample
    }
  }
  return highest
}
