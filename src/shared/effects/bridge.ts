import type { OutputFx } from '#shared/audio/output-fx'
import { request } from '#shared/bridge/kinds'
import { stored } from '#shared/settings/bridge'
import type {
  AudioJobOptions,
  ChannelScanResult,
  LoudnessMeasurement,
  PitchCopyOptions,
  PitchCopyResult,
} from './audio-jobs'

export const effectsBridge = {
  /** Work on stored files, job after job; a failure says in words what is wrong. */
  ombrixProAudio: {
    prepare: request<(mediaId: string, options?: PitchCopyOptions) => PitchCopyResult>('pro-audio:prepare', {
      restart: 'work',
    }),
    analyze: request<(mediaId: string, options?: AudioJobOptions) => LoudnessMeasurement>(
      'pro-audio:analyze',
      { restart: 'work' },
    ),
    analyzeChannels: request<(mediaId: string, options?: AudioJobOptions) => ChannelScanResult>(
      'pro-audio:channels',
      { restart: 'work' },
    ),
    /** True when such a job was waiting or running. */
    cancel: request<(jobId: string) => boolean>('pro-audio:cancel'),
  },
  settings: { outputFx: stored<OutputFx>() },
}
