/*
 * Puts the line of jobs, the source lookup and the FFmpeg runs behind one object. Each operation
 * looks up its source inside its job, so path, duration and fingerprint are taken there and not
 * when the caller asks. A fresh analysis or channel scan is given out only after the fingerprint
 * has been compared again. Channel scans are remembered in memory, pitch copies on disk.
 */
import type {
  AudioJobOptions,
  ChannelScanResult,
  LoudnessMeasurement,
  PitchCopyOptions,
  PitchCopyResult,
} from '#shared/effects/audio-jobs'
import { CHANNEL_FILTER, ChannelScanner } from './channel-analysis'
import { AudioJobs } from './jobs'
import { measuring, parseLoudness } from './loudness-report'
import { type CopyTools, pitchCopy } from './pitch-copies'
import { processingOptions } from './pitch-filter'
import { requireUnchanged, type Source, type SourceLookup, sourceFor } from './source'
import { reportOf, runTool } from './tool-run'

const KEPT_CHANNEL_SCANS = 128

export interface ProAudioService {
  prepare(mediaId: unknown, options?: PitchCopyOptions): Promise<PitchCopyResult>
  analyze(mediaId: unknown, options?: AudioJobOptions): Promise<LoudnessMeasurement>
  analyzeChannels(mediaId: unknown, options?: AudioJobOptions): Promise<ChannelScanResult>
  /** True when such a job was waiting or running. */
  cancel(jobId: string): boolean
  cancelAll(): void
  /** Some job waits or runs. */
  readonly active: boolean
  dispose(): void
}

/** Renders pitches, measures loudness and looks into channels: all in one line, with one FFmpeg at a time. */
export function createProAudioService(tools: CopyTools & SourceLookup): ProAudioService {
  const { ffmpegPath } = tools
  const jobs = new AudioJobs()
  const channelScans = new Map<string, ChannelScanResult>()

  // Leaves the check for a changed source to its callers, who make it once their own work is done.
  const measure = async ({ media: { path } }: Source, chain: string, signal: AbortSignal) =>
    parseLoudness(await runTool({ ffmpegPath, path, args: reportOf(measuring(chain)), signal }))

  async function scanChannels(source: Source, signal: AbortSignal): Promise<ChannelScanResult> {
    // With the fingerprint in the key, a changed file is scanned anew.
    const key = `${source.media.id}:${source.fingerprint}`
    const known = channelScans.get(key)
    // A copy, so that a caller who alters the answer does not alter what is remembered.
    if (known) return { ...known }
    const scanner = new ChannelScanner()
    await runTool({
      ffmpegPath,
      path: source.media.path,
      args: reportOf(CHANNEL_FILTER),
      signal,
      // Read as it comes, because runTool keeps only the last 65,536 bytes of the report.
      onReport: (chunk) => scanner.read(chunk),
    })
    await requireUnchanged(source)
    const result = scanner.result()
    channelScans.set(key, result)
    // A Map keeps the order of insertion, so the first key is the oldest scan. A hit does not move
    // it: the 129th scan drops the first one, however often that was used.
    const [oldest] = channelScans.keys()
    if (channelScans.size > KEPT_CHANNEL_SCANS) channelScans.delete(oldest!)
    return { ...result }
  }

  return {
    async prepare(mediaId, options) {
      // Outside the job, so that bad settings are refused without waiting in line.
      const settings = processingOptions(options)
      return jobs.run(options?.jobId, async (signal) => {
        const source = await sourceFor(mediaId, tools, signal)
        return pitchCopy(tools, {
          source,
          settings,
          signal,
          measure: (chain) => measure(source, chain, signal),
        })
      })
    },
    analyze: (mediaId, options) =>
      jobs.run(options?.jobId, async (signal) => {
        const source = await sourceFor(mediaId, tools, signal)
        // `anull` passes the sound on unchanged; it fills the place before the comma in the
        // measuring chain.
        const measured = await measure(source, 'anull', signal)
        await requireUnchanged(source)
        return measured
      }),
    analyzeChannels: (mediaId, options) =>
      jobs.run(options?.jobId, async (signal) =>
        scanChannels(await sourceFor(mediaId, tools, signal), signal),
      ),
    cancel: (jobId) => jobs.cancel(jobId),
    cancelAll: () => jobs.cancelAll(),
    // A getter, so that each reading asks the jobs anew.
    get active() {
      return jobs.active
    },
    dispose: () => jobs.dispose(),
  }
}
