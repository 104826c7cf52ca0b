import type { OutputFx } from '#shared/audio/output-fx'
import { request } from '#shared/bridge/kinds'
import { stored } from '#shared/settings/bridge'

export const effectsBridge = {
  ombrixProAudio: {
    prepare: request<(mediaId: string, options?: unknown) => unknown>('pro-audio:prepare', {
      restart: 'work',
    }),
    analyze: request<(mediaId: string, options?: unknown) => unknown>('pro-audio:analyze', {
      restart: 'work',
    }),
    analyzeChannels: request<(mediaId: string, options?: unknown) => unknown>('pro-audio:channels', {
      restart: 'work',
    }),
    cancel: request<(jobId: string) => boolean>('pro-audio:cancel'),
  },
  settings: { outputFx: stored<OutputFx>() },
}
