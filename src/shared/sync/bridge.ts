import { event, request } from '#shared/bridge/kinds'
import type { SyncContentSnapshot, SyncReceivedContent, SyncSelectionNotice } from './content'
import type { SyncFrame, SyncFrameEnvelope } from './frames'
import type { GlobalStop, SyncStart, SyncStatus, SyncStopAll } from './records'

/** What reaches the page only while the session that sent it is still the one that runs. */
interface OfSession<Value> {
  readonly generation: number
  readonly value: Value
}

const relays = {
  /** Null as the time of a frame that doesn't age. */
  claimFrame: request<
    (generation: number, receivedAt: number | null, globalStopRevision?: number) => boolean
  >('pro-sync:claim-frame', { restart: 'start' }),
  claimContent: request<(generation: number, revision: number, fingerprint: string) => boolean>(
    'pro-sync:claim-content',
    { restart: 'start' },
  ),
  claimStopAll: request<(generation: number, revision: number) => boolean>('pro-sync:claim-stop-all'),
}

export const syncBridge = {
  ombrixProSync: {
    status: request<() => SyncStatus>('pro-sync:status'),
    configure: request<(options: { enabled?: boolean; deviceName?: string }) => SyncStatus>(
      'pro-sync:configure',
      {
        send: (options) => [{ enabled: options?.enabled, deviceName: options?.deviceName }],
        restart: 'start',
      },
    ),
    refreshDiscovery: request<() => SyncStatus>('pro-sync:refresh-discovery'),
    /** Tries the way to a host; without one, a host tries its own service. */
    checkLan: request<(peer?: { host?: string; deviceId?: string }) => SyncStatus>('pro-sync:check-lan', {
      send: (peer) => [{ host: peer?.host, deviceId: peer?.deviceId }],
    }),
    start: request<(options: SyncStart) => SyncStatus>('pro-sync:start', {
      send: (options) => [
        {
          role: options?.role,
          fingerprint: options?.fingerprint,
          name: options?.name,
          host: options?.host,
          code: options?.code,
          deviceId: options?.deviceId,
          globalStopRevision: options?.globalStopRevision,
          sourceId: options?.sourceId,
        },
      ],
      restart: 'start',
    }),
    stop: request<() => SyncStatus>('pro-sync:stop'),
    /** Leaves the host, as if it were lost: the session stays with the reason until the operator ends it. */
    takeOver: request<(reason: string) => SyncStatus>('pro-sync:take-over'),
    /** False: the frame is of another show, or nobody could take it. */
    publish: request<(frame: SyncFrame) => boolean>('pro-sync:publish', { restart: 'start' }),
    setContent: request<(content: SyncContentSnapshot | SyncSelectionNotice) => SyncStatus>(
      'pro-sync:set-content',
      { restart: 'start' },
    ),
    acceptContent: request<() => SyncStatus>('pro-sync:accept-content', { restart: 'start' }),
    contentApplied: request<
      (applied: { revision: number; fingerprint: string; error?: boolean }) => SyncStatus
    >('pro-sync:content-applied', {
      send: (applied) => [
        {
          revision: applied?.revision,
          fingerprint: applied?.fingerprint,
          error: applied?.error === true,
        },
      ],
    }),
    publishStopAll: request<(stop: GlobalStop) => void>('pro-sync:publish-stop-all'),
    acknowledgeSettings: request<(revision: number) => void>('pro-sync:acknowledge-settings'),
    onStatus: event<(status: SyncStatus) => void>('pro-sync:status-changed'),
    onFrame: event<(frame: SyncFrameEnvelope) => unknown>('pro-sync:frame', {
      claim: {
        channel: relays.claimFrame.channel,
        read: (sent) => {
          const frame = sent as SyncFrameEnvelope | null | undefined
          if (!frame) return null
          const { generation, receivedAt, globalStopRevision } = frame
          const ages = !frame.frame?.settingsChunk
          return { args: [generation, ages ? receivedAt : null, globalStopRevision], value: frame }
        },
      },
    }),
    onContent: event<(content: SyncReceivedContent) => unknown, OfSession<SyncReceivedContent>>(
      'pro-sync:content',
      {
        claim: {
          channel: relays.claimContent.channel,
          read: (sent) => {
            const { generation, value } = (sent ?? {}) as Partial<OfSession<SyncReceivedContent>>
            if (!value) return null
            return {
              args: [generation, value.manifest?.revision, value.manifest?.fingerprint],
              value,
            }
          },
        },
      },
    ),
    onStopAll: event<(stop: SyncStopAll) => unknown, OfSession<SyncStopAll>>('pro-sync:stop-all', {
      claim: {
        channel: relays.claimStopAll.channel,
        read: (sent) => {
          const { generation, value } = (sent ?? {}) as Partial<OfSession<SyncStopAll>>
          return value ? { args: [generation, value.revision], value } : null
        },
      },
    }),
  },
  relays,
}
