import { createHash } from 'node:crypto'
import { onTestFinished } from 'vitest'
import type { SyncReceivedContent } from '#shared/sync/content'
import type { SyncFrameEnvelope, SyncStateFrame } from '#shared/sync/frames'
import type { SyncStart, SyncStatus, SyncStopAll } from '#shared/sync/records'
import { MediaStore } from '../../media/store/media-store'
import { StateStorage } from '../../storage/state-storage'
import { temporaryFolder } from '../../testing/folder'
import { SyncContentMedia } from '../content/media'
import type { Pairing } from '../pairing/pairing-worker'
import { createPairingSteps } from '../pairing/steps'
import { ProSync, type SyncOptions } from '../service'
import { TestClock } from './test-clock'

/** The steps of a pairing without their thread. */
export function pairingHere(): Pairing {
  const steps = createPairingSteps()
  return {
    request: async (step, value) => (steps[step] as (value: object) => never)(value),
    close() {},
  }
}

export const fingerprintOf = (...media: string[]) =>
  createHash('sha256')
    .update(JSON.stringify({ version: 3, media: media.sort() }))
    .digest('hex')

export const FINGERPRINT = fingerprintOf()

export interface Computer {
  readonly sync: ProSync
  readonly clock: TestClock
  readonly media: SyncContentMedia
  readonly store: MediaStore
  /** What its page was sent. */
  readonly frames: SyncFrameEnvelope[]
  readonly stops: SyncStopAll[]
  readonly contents: SyncReceivedContent[]
  readonly statuses: SyncStatus[]
  host(options?: Partial<SyncStart>): Promise<{ address: string; code: string }>
  follow(host: { address: string; code: string }, options?: Partial<SyncStart>): Promise<SyncStatus>
}

/** A computer of its own in this process, with everything of sync but the page, on real sockets. */
export async function openComputer(options: Partial<SyncOptions> = {}): Promise<Computer> {
  const root = await temporaryFolder()
  const store = new MediaStore({ root, storage: new StateStorage({ platform: 'linux', log: () => {} }) })
  await store.load()
  const media = options.media ?? new SyncContentMedia(store)
  const clock = new TestClock()
  const seen = {
    frames: [] as SyncFrameEnvelope[],
    stops: [] as SyncStopAll[],
    contents: [] as SyncReceivedContent[],
    statuses: [] as SyncStatus[],
  }
  const originId = createHash('md5').update(root).digest('hex')
  const sync = new ProSync({
    preferences: { originId, deviceName: undefined, rename: async () => {} },
    media,
    createPairing: pairingHere,
    platform: 'linux',
    clock,
    port: 0,
    readInterfaces: () => ({}),
    events: {
      status: (status) => seen.statuses.push(status),
      frame: (frame) => seen.frames.push(frame),
      content: (_generation, content) => seen.contents.push(content),
      stopAll: (_generation, stop) => seen.stops.push(stop),
    },
    ...options,
  })
  onTestFinished(() => sync.dispose())
  const show = { fingerprint: FINGERPRINT, name: 'Show', sourceId: 'show-1' }
  return {
    sync,
    clock,
    media,
    store,
    ...seen,
    async host(more) {
      const { code = '' } = await sync.start({ role: 'host', ...show, ...more })
      return { address: `127.0.0.1:${sync.port}`, code }
    },
    follow: ({ address, code }, more) =>
      sync.start({ role: 'follower', ...show, host: address, code, ...more }),
  }
}

export const frameOf = (patch: Partial<SyncStateFrame> = {}): SyncStateFrame => ({
  version: 1,
  fingerprint: FINGERPRINT,
  projectId: 'show-1',
  projectRevision: 1,
  seekRevision: 0,
  runs: [],
  ...patch,
})
