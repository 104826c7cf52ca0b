import { event, request } from '#shared/bridge/kinds'

/** A frame of the show that this computer follows. */
export interface SyncFrameEvent {
  generation: number
  receivedAt: number
  globalStopRevision?: number
  [field: string]: unknown
}

export interface SyncContentEvent {
  generation: number
  value: { manifest: { revision: number; fingerprint: string }; [field: string]: unknown }
}

export interface SyncStopEvent {
  generation: number
  value: { revision: number; [field: string]: unknown }
}

export interface SyncStart {
  role: 'host' | 'follower'
  fingerprint?: string
  name?: string
  host?: string
  code?: string
  deviceId?: string
  globalStopRevision?: number
  sourceId?: string
}

const relays = {
  claimFrame: request<(generation: number, receivedAt: number, globalStopRevision?: number) => boolean>(
    'pro-sync:claim-frame',
    { restart: 'start' },
  ),
  claimContent: request<(generation: number, revision: number, fingerprint: string) => boolean>(
    'pro-sync:claim-content',
    { restart: 'start' },
  ),
  claimStopAll: request<(generation: number, revision: number) => boolean>('pro-sync:claim-stop-all'),
}

export const syncBridge = {
  ombrixProSync: {
    status: request<() => unknown>('pro-sync:status'),
    configure: request<(options: { enabled?: boolean; deviceName?: string }) => unknown>(
      'pro-sync:configure',
      {
        send: (options) => [{ enabled: options?.enabled, deviceName: options?.deviceName }],
        restart: 'start',
      },
    ),
    refreshDiscovery: request<() => unknown>('pro-sync:refresh-discovery'),
    checkLan: request<(peer: { host?: string; deviceId?: string }) => unknown>('pro-sync:check-lan', {
      send: (peer) => [{ host: peer?.host, deviceId: peer?.deviceId }],
    }),
    start: request<(options: SyncStart) => unknown>('pro-sync:start', {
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
    stop: request<() => unknown>('pro-sync:stop'),
    publish: request<(frame: unknown) => unknown>('pro-sync:publish', { restart: 'start' }),
    setContent: request<(snapshot: unknown) => unknown>('pro-sync:set-content', { restart: 'start' }),
    acceptContent: request<() => unknown>('pro-sync:accept-content', { restart: 'start' }),
    contentApplied: request<(applied: { revision: number; fingerprint: string; error?: boolean }) => unknown>(
      'pro-sync:content-applied',
      {
        send: (applied) => [
          {
            revision: applied?.revision,
            fingerprint: applied?.fingerprint,
            error: applied?.error === true,
          },
        ],
      },
    ),
    publishStopAll: request<(stop: unknown) => unknown>('pro-sync:publish-stop-all'),
    acknowledgeSettings: request<(revision: number) => void>('pro-sync:acknowledge-settings'),
    onStatus: event<(status: unknown) => void>('pro-sync:status-changed'),
    onFrame: event<(frame: SyncFrameEvent) => unknown>('pro-sync:frame', {
      claim: {
        channel: relays.claimFrame.channel,
        read: (sent) => {
          const frame = sent as SyncFrameEvent | null | undefined
          if (!frame) return null
          return { args: [frame.generation, frame.receivedAt, frame.globalStopRevision], value: frame }
        },
      },
    }),
    onContent: event<(content: SyncContentEvent['value']) => unknown, SyncContentEvent>('pro-sync:content', {
      claim: {
        channel: relays.claimContent.channel,
        read: (sent) => {
          const { generation, value } = (sent ?? {}) as Partial<SyncContentEvent>
          if (!value) return null
          return {
            args: [generation, value.manifest?.revision, value.manifest?.fingerprint],
            value,
          }
        },
      },
    }),
    onStopAll: event<(stop: SyncStopEvent['value']) => unknown, SyncStopEvent>('pro-sync:stop-all', {
      claim: {
        channel: relays.claimStopAll.channel,
        read: (sent) => {
          const { generation, value } = (sent ?? {}) as Partial<SyncStopEvent>
          return value ? { args: [generation, value.revision], value } : null
        },
      },
    }),
  },
  relays,
}
