import { basename, extname } from 'node:path'
import type { WorkFile } from '../../jobs/work-folders'
import { identityText } from '../file-identity'
import { verifiedFlacForPlayback } from '../flac/verified-copy'
import { type AudioVerification, type MediaEntry, SONG_LABEL, type StoredMedia } from '../store/records'
import {
  convertForPlayback,
  correctFlacForPlayback,
  type ProducerOptions,
  remuxForSeeking,
} from './producers'

export interface CopyPlan {
  name: 'flac-header' | 'flac-verified-pcm' | 'recover' | 'remux' | 'vorbis' | 'convert'
  /** Ends the fingerprint of a source that has such a copy. */
  suffix: string
  extension: string
  formatLabel?: string
  /** The copy has to be exactly as long as its source, and its bytes those of its identifier. */
  isExact?: true
  /** How far the copy's length may be off otherwise, in seconds. */
  tolerance?: number
  applies: (source: AudioVerification) => boolean
  produce: (source: StoredMedia, check: AudioVerification, options: ProducerOptions) => Promise<WorkFile>
}

export const convert: CopyPlan = {
  name: 'convert',
  suffix: '',
  extension: '.wav',
  applies: () => true,
  produce: ({ path }, _check, options) => convertForPlayback(path, options),
}

/** The first that applies is taken. */
const PLANS: readonly CopyPlan[] = [
  {
    name: 'flac-header',
    suffix: ':flac-header',
    extension: '.flac',
    isExact: true,
    applies: ({ flacHeaderCorrection }) => flacHeaderCorrection !== undefined,
    produce: ({ path }, { flacHeaderCorrection }, options) => {
      const { actualFrames = 0, declaredFrames = 0 } = flacHeaderCorrection ?? {}
      return correctFlacForPlayback(path, { ...options, correction: { actualFrames, declaredFrames } })
    },
  },
  {
    name: 'flac-verified-pcm',
    suffix: ':flac-verified-pcm',
    extension: '.wav',
    isExact: true,
    applies: ({ diagnostics }) =>
      diagnostics?.some(({ code }) => code === 'flac_pcm_verified_decode_error') === true,
    produce: ({ path }, check, options) => verifiedFlacForPlayback(path, check, options),
  },
  {
    name: 'recover',
    suffix: '',
    extension: '.wav',
    applies: ({ needsPreparation }) => needsPreparation,
    produce: ({ path }, _check, options) => convertForPlayback(path, { ...options, allowRecovery: true }),
  },
  {
    name: 'remux',
    suffix: ':seekable',
    extension: '.m4a',
    formatLabel: SONG_LABEL,
    tolerance: 0.1,
    applies: ({ mpeg }) => mpeg?.layer === 3,
    produce: ({ path }, _check, options) => remuxForSeeking(path, options),
  },
  {
    name: 'vorbis',
    suffix: ':flac',
    extension: '.flac',
    applies: ({ vorbis }) => vorbis === true,
    produce: ({ path }, _check, options) => convertForPlayback(path, { ...options, form: 'flac' }),
  },
]

export const planFor = (check: AudioVerification): CopyPlan =>
  PLANS.find((plan) => plan.applies(check)) ?? convert

/** The state of a source, and the kind of copy, for which a copy is good. */
export const fingerprintFor = (check: AudioVerification, plan: CopyPlan): string =>
  identityText(check) + plan.suffix

/** The name of a copy: that of its source, with the copy's own extension. */
export function copyName({ sourceName }: Pick<MediaEntry, 'sourceName'>, plan: CopyPlan): string {
  const name = basename(sourceName || 'audio')
  return basename(name, extname(name)) + plan.extension
}
