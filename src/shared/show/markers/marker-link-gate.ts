import { isRecord } from '../../values'
import { MAX_MARKER_LINKS, type WaveformMarkerLink } from '../records'
import { isLinkTarget } from './marker-links'

/** One reading of a playback clock. */
export interface MarkerLinkSample {
  /** Identity of one fresh playback pass. */
  readonly playSession: string | number
  /** Seeks within the pass. */
  readonly seekEpoch: number
  /** Loop wraps within the pass. */
  readonly cycle: number
  /** Seconds of the file. */
  readonly position: number
  readonly playing: boolean
  /** Effective in and out point. */
  readonly cueIn: number
  readonly cueOut: number
}

export interface MarkerLinkTrigger extends WaveformMarkerLink {
  /** The loop cycle in which the marker was passed. */
  readonly cycle: number
}

export interface MarkerLinkResult {
  /** In firing order. */
  readonly triggers: readonly MarkerLinkTrigger[]
  /** The time of the next link still to come. */
  readonly nextTime: number | null
}

const NOTHING: MarkerLinkResult = { triggers: [], nextTime: null }
const SAME_TIME = 1e-7

const isCount = (value: unknown) => Number.isInteger(value) && (value as number) >= 0

function isValidSample(sample: MarkerLinkSample): boolean {
  const { playSession, seekEpoch, cycle, position, playing, cueIn, cueOut } = sample
  return (
    (typeof playSession === 'string' || typeof playSession === 'number') &&
    isCount(seekEpoch) &&
    isCount(cycle) &&
    Number.isFinite(position) &&
    typeof playing === 'boolean' &&
    Number.isFinite(cueIn) &&
    cueIn >= 0 &&
    Number.isFinite(cueOut) &&
    cueOut > cueIn
  )
}

/**
 * Tells from successive readings of a playback clock which links the sound has passed. It starts nothing and
 * keeps no timer. Each link fires once in a loop cycle; seeks, resumes and new cue ranges fire nothing.
 */
export class MarkerLinkGate {
  #previous: MarkerLinkSample | null = null
  /** Times that have fired in this cycle. */
  #fired = new Set<number>()
  #cache: { rows: unknown; cueIn: number; cueOut: number; links: readonly WaveformMarkerLink[] } | null = null

  reset(): void {
    this.#previous = null
    this.#fired.clear()
    this.#cache = null
  }

  /** The links within the cue range, sorted by time. */
  linksFor(sample: MarkerLinkSample, rows: unknown): readonly WaveformMarkerLink[] {
    const { cueIn, cueOut } = sample
    const cache = this.#cache
    if (cache && cache.rows === rows && cache.cueIn === cueIn && cache.cueOut === cueOut) return cache.links
    const links = new Map<number, WaveformMarkerLink>()
    for (const row of Array.isArray(rows) ? rows.slice(0, MAX_MARKER_LINKS) : []) {
      if (!isRecord(row) || !isLinkTarget(row.targetId)) continue
      const { time, targetId } = row
      if (typeof time !== 'number' || !(time >= cueIn && time <= cueOut) || links.has(time)) continue
      links.set(time, { time, targetId })
    }
    const sorted = [...links.values()].sort((a, b) => a.time - b.time)
    this.#cache = { rows, cueIn, cueOut, links: sorted }
    return sorted
  }

  result(
    sample: MarkerLinkSample,
    links: readonly WaveformMarkerLink[],
    triggers: readonly MarkerLinkTrigger[],
  ): MarkerLinkResult {
    const next = sample.playing
      ? links.find(({ time }) => time > sample.position && !this.#fired.has(time))
      : undefined
    return { triggers, nextTime: next?.time ?? null }
  }

  /** Opens a pass. A fresh start fires what lies exactly at its position, a resume fires nothing. */
  begin(sample: MarkerLinkSample, rows: unknown, policy: 'start' | 'resume' = 'start'): MarkerLinkResult {
    this.reset()
    if (!isValidSample(sample)) return NOTHING
    this.#previous = { ...sample }
    const links = this.linksFor(sample, rows)
    const due =
      policy === 'start' && sample.playing
        ? links.filter(({ time }) => Math.abs(time - sample.position) <= SAME_TIME)
        : []
    return this.result(sample, links, this.#fire(due, sample.cycle))
  }

  /** Continues the pass from the last sample; after a seek or a new cue range it opens another without firing. */
  advance(sample: MarkerLinkSample, rows: unknown): MarkerLinkResult {
    if (!isValidSample(sample)) {
      this.reset()
      return NOTHING
    }
    const previous = this.#previous
    if (!previous || !continues(previous, sample)) return this.begin(sample, rows, 'resume')
    const links = this.linksFor(sample, rows)
    const triggers = this.#step(previous, sample, links)
    this.#previous = { ...sample }
    return this.result(sample, links, triggers)
  }

  #step(
    previous: MarkerLinkSample,
    sample: MarkerLinkSample,
    links: readonly WaveformMarkerLink[],
  ): MarkerLinkTrigger[] {
    const { cycle, position, cueIn } = sample
    const bothPlay = previous.playing && sample.playing
    if (cycle > previous.cycle) {
      const tail =
        bothPlay && cycle === previous.cycle + 1
          ? this.#cross(
              links,
              ({ time }) => time > previous.position && time <= previous.cueOut,
              previous.cycle,
            )
          : []
      this.#fired.clear()
      const head = bothPlay ? this.#cross(links, ({ time }) => time >= cueIn && time <= position, cycle) : []
      return [...tail, ...head]
    }
    if (!sample.playing || position < previous.position) return []
    return this.#cross(links, ({ time }) => time > previous.position && time <= position, cycle)
  }

  #cross(
    links: readonly WaveformMarkerLink[],
    passed: (link: WaveformMarkerLink) => boolean,
    cycle: number,
  ): MarkerLinkTrigger[] {
    return this.#fire(
      links.filter((link) => passed(link) && !this.#fired.has(link.time)),
      cycle,
    )
  }

  #fire(links: readonly WaveformMarkerLink[], cycle: number): MarkerLinkTrigger[] {
    return links.map((link) => {
      this.#fired.add(link.time)
      return { ...link, cycle }
    })
  }
}

function continues(previous: MarkerLinkSample, sample: MarkerLinkSample): boolean {
  return (
    previous.playSession === sample.playSession &&
    previous.seekEpoch === sample.seekEpoch &&
    previous.cycle <= sample.cycle &&
    previous.cueIn === sample.cueIn &&
    previous.cueOut === sample.cueOut
  )
}
