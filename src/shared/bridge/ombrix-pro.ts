/*
 * Declares the operations that a page can call or listen to for song transfer, recording, windows,
 * schedules, sync, remote control, audio analysis, timecode and lyrics. Requests, events and
 * messages pair a typed signature with a channel name, while `local` entries name no channel.
 * Where `send` is given, it rebuilds the page's arguments field by field, so properties it does
 * not name stay behind. Incoming values go the other way through `receive` or a claim's `read`,
 * which yield checked or rearranged data, with null for values they cannot use.
 */
import type { AudioFailure, AudioImportResult, ImportedMedia } from '#shared/media/records'
import type { UiTheme } from '#shared/preferences/ui-theme'
import type { Track } from '#shared/show/records'
import { assetRequest, event, local, message, onWindows, request } from './kinds'
import { readActivity, readMtcError } from './progress'
import type {
  Activity,
  MtcError,
  MtcTransport,
  ProWindowAction,
  ProWindowState,
  Saved,
  SettingsDocument,
  SettingsKey,
  SyncContentEvent,
  SyncFrameEvent,
  SyncStopEvent,
} from './records'

/**
 * Operations that move or store songs carry `whileClosing: 'refused'` and `restart: 'work'`;
 * `status` and `stop` carry neither, so a transfer can be queried or ended without those
 * conditions. A new operation that writes data belongs with the first group.
 */
export const ombrixSongTransfer = {
  status: request<() => unknown>('song-transfer:status'),
  receive: request<() => unknown>('song-transfer:receive', {
    whileClosing: 'refused',
    restart: 'work',
  }),
  share: request<(tracks: Track[]) => unknown>('song-transfer:share', {
    whileClosing: 'refused',
    restart: 'work',
  }),
  stop: request<(mode: 'share' | 'receive') => unknown>('song-transfer:stop'),
  remove: request<(id: string) => unknown>('song-transfer:remove', {
    whileClosing: 'refused',
    restart: 'work',
  }),
  complete: request<(id: string, requestId: string) => unknown>('song-transfer:complete', {
    whileClosing: 'refused',
    restart: 'work',
  }),
  importFile: request<
    (id: string, options: { importRequestId?: string }) => AudioImportResult | AudioFailure
  >('song-transfer:import', {
    // Only `importRequestId` crosses. With options left out, the list is still two long: the id
    // and an object whose `importRequestId` is undefined.
    send: (id, options) => [id, { importRequestId: options?.importRequestId }],
    whileClosing: 'refused',
    restart: 'work',
  }),
  onChange: event<(state: unknown) => void>('song-transfer:changed'),
}

/**
 * Starting and exporting are marked as refused while closing, but `stop` and `discard` are not.
 * `exportTake` is an asset request, so by the `Client` type in table.ts the page receives either
 * the media or an answer with `ok: false` and must tell them apart.
 */
export const ombrixRecording = {
  /** Null when sound may start at once, else the promise of the moment when it may. */
  beforePlayback: onWindows(local<() => Promise<unknown> | null>()),
  devices: request<() => unknown>('recording:devices'),
  start: request<(uid: string) => unknown>('recording:start', { whileClosing: 'refused' }),
  stop: request<(id: string) => unknown>('recording:stop'),
  discard: request<(id: string) => unknown>('recording:discard'),
  exportTake: assetRequest<(id: string, edit: unknown, options?: unknown) => ImportedMedia>(
    'recording:export',
    { whileClosing: 'refused' },
  ),
  onStatus: event<(status: unknown) => void>('recording:status'),
}

/**
 * `getState` pulls the state of one window and may answer null, while `onState` delivers later
 * states without a separate id argument.
 */
export const ombrixProWindows = {
  setTheme: request<(id: string, theme: UiTheme) => boolean>('pro-window:theme'),
  command: request<(id: string, action: ProWindowAction) => boolean>('pro-window:command'),
  getState: request<(id: string) => ProWindowState | null>('pro-window:state'),
  onState: event<(state: ProWindowState) => void>('pro-window:changed'),
}

/**
 * The channel 'pro-schedule:status' serves two directions: the page asks through `status` and is
 * told through `onStatus`. Renaming it for one leaves the other on the old name.
 */
export const ombrixProSchedule = {
  ready: request<(ready: boolean) => unknown>('pro-schedule:ready', {
    // The strict comparison always sends a real boolean: a missing argument, 1 or 'true' all
    // become false.
    send: (ready) => [ready === true],
  }),
  status: request<() => unknown>('pro-schedule:status'),
  resetClock: request<() => unknown>('pro-schedule:reset-clock'),
  ack: request<(id: string, result: unknown) => unknown>('pro-schedule:ack'),
  onTrigger: event<(trigger: unknown) => void>('pro-schedule:trigger'),
  onStatus: event<(status: unknown) => void>('pro-schedule:status'),
}

export interface FirewallQuestion {
  source?: 'sync'
  localAddress?: string
  peerAddress?: string
}

/**
 * Optional on the page: table.ts offers an object of this name only where `isWindows` holds, so
 * callers must allow for its absence.
 */
export const ombrixLanFirewall = {
  check: request<(question?: FirewallQuestion) => unknown>('lan-firewall:check', {
    // `source` is present only when it is exactly 'sync', because spreading false adds no key. The
    // two address keys are always there, so `check()` sends one object with both undefined.
    send: (question) => [
      {
        ...(question?.source === 'sync' && { source: 'sync' }),
        localAddress: question?.localAddress,
        peerAddress: question?.peerAddress,
      },
    ],
  }),
  /** Asks only inside a user gesture, and only when called without arguments. */
  openSettings: local<() => Promise<boolean>>(),
}

/**
 * `start` of `ombrixProSync` copies these fields by name. A field added here does not reach the
 * channel until it is added to that `send` list as well.
 */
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

/**
 * Frames, content and stop-all events each declare a claim: `read` splits what was sent into
 * `args` for the claim channel and the `value` meant for the handler. The order of `args` must
 * match the claim signatures in relays.ts, whose answers are booleans. Of the operations here,
 * `stop` and `publishStopAll` carry no `restart` mark, unlike `start` and `publish`.
 */
export const ombrixProSync = {
  status: request<() => unknown>('pro-sync:status'),
  configure: request<(options: { enabled?: boolean; deviceName?: string }) => unknown>('pro-sync:configure', {
    send: (options) => [{ enabled: options?.enabled, deviceName: options?.deviceName }],
    restart: 'start',
  }),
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
      // `error` becomes a strict boolean, so revision 4 reported without it goes out as revision 4
      // with `error: false`.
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
      channel: 'pro-sync:claim-frame',
      // A frame is its own envelope: generation 3 received at 1000 with no stop revision gives
      // `args` [3, 1000, undefined], and the whole frame is the value.
      read: (sent) => {
        const frame = sent as SyncFrameEvent | null | undefined
        if (!frame) return null
        return { args: [frame.generation, frame.receivedAt, frame.globalStopRevision], value: frame }
      },
    },
  }),
  onContent: event<(content: SyncContentEvent['value']) => unknown, SyncContentEvent>('pro-sync:content', {
    claim: {
      channel: 'pro-sync:claim-content',
      // Here the envelope and the handler's value differ, hence the second type parameter of
      // `event`. The generation goes only into the claim, and the handler's value is the inner
      // content. Defaulting to an empty object lets null or undefined end in null instead of
      // throwing on destructuring.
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
      channel: 'pro-sync:claim-stop-all',
      // Generation 2 with a value of revision 7 claims with [2, 7]. An envelope without a value
      // yields null, so there is nothing to claim.
      read: (sent) => {
        const { generation, value } = (sent ?? {}) as Partial<SyncStopEvent>
        return value ? { args: [generation, value.revision], value } : null
      },
    },
  }),
}

/**
 * `onAction` has no channel of its own here; relays.ts declares the action event together with its
 * claim and acknowledgement. Both activity events use `readActivity`, which never returns null, so
 * a malformed value reads as inactive.
 */
export const ombrixProRemote = {
  start: request<(options?: { internet?: boolean; renew?: boolean }) => unknown>('pro-remote:start', {
    // Both switches are opt-in: `start()` sends false for each, and only a literal true turns one
    // on.
    send: (options) => [{ internet: options?.internet === true, renew: options?.renew === true }],
    restart: 'start',
  }),
  stop: request<() => unknown>('pro-remote:stop'),
  getStatus: request<() => unknown>('pro-remote:status'),
  publishState: request<(state: unknown) => unknown>('pro-remote:state'),
  publishMonitor: request<(frame: unknown) => unknown>('pro-remote:monitor'),
  onMonitorInterest: event<(interest: Activity) => void>('pro-remote:monitor-interest', {
    needsFunction: '监控处理器无效',
    receive: readActivity,
  }),
  onInteraction: event<(interaction: Activity) => void>('pro-remote:interaction', {
    needsFunction: '远程控制处理器无效',
    receive: readActivity,
  }),
  /** The phone learns how each action ended, whatever the handler does. */
  onAction: local<(handler: (action: unknown) => unknown) => () => void>(),
}

/**
 * `cancel` takes a job id, whereas the other three operations take a media id; the two are not
 * interchangeable.
 */
export const ombrixProAudio = {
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
}

/**
 * Also optional on the page: table.ts leaves this object out on win32 unless the architecture is
 * x64. A transport message carries the session, a copy of the named fields, and a `Date.now()`
 * reading taken as the list is built, which gives the receiver the sending time.
 */
export const ombrixProMtc = {
  list: request<() => unknown>('pro-mtc:list'),
  start: request<(config: { outputId: string; fps: number; offset: number }) => unknown>('pro-mtc:start', {
    send: (config) => [{ outputId: config?.outputId, fps: config?.fps, offset: config?.offset }],
    restart: 'start',
  }),
  transport: message<(session: string, transport: MtcTransport) => void>(
    'pro-mtc:transport',
    (session, transport) => [
      session,
      {
        trackId: transport?.trackId,
        position: transport?.position,
        playing: transport?.playing,
        playbackRate: transport?.playbackRate,
        locate: transport?.locate,
        outputLatencySeconds: transport?.outputLatencySeconds,
      },
      Date.now(),
    ],
  ),
  stop: request<(session: string) => unknown>('pro-mtc:stop'),
  onError: event<(failure: MtcError) => void>('pro-mtc:error', {
    needsFunction: 'MTC 输出处理器无效',
    receive: readMtcError,
  }),
}

/**
 * The answer of `get` can be null, so callers must handle a key without a document.
 */
export const ombrixProSettings = {
  get: request<(key: SettingsKey) => SettingsDocument | null>('pro-settings:get'),
  set: request<(key: SettingsKey, value: SettingsDocument) => Saved>('pro-settings:set'),
}

/**
 * `begin` is the only operation here that needs no token; the others must name the import they
 * belong to.
 */
export const ombrixLyricsImport = {
  begin: request<() => unknown>('lyrics-import:begin', { restart: 'work' }),
  list: request<(token: string, directory?: string) => unknown>('lyrics-import:list', {
    restart: 'work',
  }),
  read: request<(token: string, paths: string[]) => unknown>('lyrics-import:read', {
    restart: 'work',
  }),
  cancel: request<(token: string) => unknown>('lyrics-import:cancel'),
}

/**
 * The page supplies the batch itself, even to `begin`, and passes the same kind of value to
 * `tags`, `search` and `close`. `history` and `remember` work outside any batch.
 */
export const ombrixOnlineLyrics = {
  begin: request<(batch: unknown) => unknown>('online-lyrics:begin'),
  tags: request<(batch: unknown, mediaId: string) => unknown>('online-lyrics:tags'),
  search: request<(batch: unknown, query: unknown) => unknown>('online-lyrics:search'),
  close: request<(batch: unknown) => unknown>('online-lyrics:close'),
  history: request<() => unknown>('online-lyrics:history'),
  remember: request<(keys: string[]) => unknown>('online-lyrics:remember'),
}
