import type { ChannelScanResult } from '#shared/effects/audio-jobs'
import { audioError } from '../jobs/errors'

/** Writes one peak for each channel when the file ends. */
export const CHANNEL_FILTER = 'astats=measure_perchannel=Peak_level:measure_overall=none'

/** Lossy formats and cheap cables leave a trace of the other side: it still counts as empty. */
const EMPTY_DBFS = -50
const LEAST_DIFFERENCE_DB = 30

/** Names of songs stand in the report too, but never at the beginning of a line. */
const PEAK = /^\[\w*astats\w* @ \w+\] Peak level dB: (\S+)/

/** Reads the peaks out of the tool's lines, which arrive in pieces. */
export class ChannelScanner {
  #line = ''
  readonly #peaks: number[] = []

  read(chunk: Buffer | string): void {
    const lines = (this.#line + chunk.toString('latin1')).split(/[\r\n]+/)
    this.#line = lines.pop() ?? ''
    lines.forEach(this.#readLine)
  }

  result(): ChannelScanResult {
    this.#readLine(this.#line)
    this.#line = ''
    if (this.#peaks.length === 0) throw audioError('声道检测未返回完整结果')
    if (this.#peaks.length !== 2) return { channelMode: 'original' }
    const [left, right] = this.#peaks as [number, number]
    const isEmpty = (side: number, other: number) => side < EMPTY_DBFS && other - side >= LEAST_DIFFERENCE_DB
    if (isEmpty(right, left)) return { channelMode: 'left-to-both' }
    if (isEmpty(left, right)) return { channelMode: 'right-to-both' }
    return { channelMode: 'original' }
  }

  readonly #readLine = (line: string): void => {
    const peak = PEAK.exec(line)?.[1]
    if (peak !== undefined) this.#peaks.push(peak === '-inf' ? Number.NEGATIVE_INFINITY : Number(peak))
  }
}
