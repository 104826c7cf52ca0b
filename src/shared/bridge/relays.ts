import { event, request } from './kinds'
import type { CloseFlushResult, DropHandle, RemoteActionDispatch, RemoteActionResult } from './records'

/** What the two ends of the bridge say to each other; the page has no member for any of it. */
export const relays = {
  registerDrop: request<(paths: string[]) => DropHandle[]>('drop:register'),
  closeFlush: event<(requestId: string) => void>('close:flush'),
  closeFlushed: request<(requestId: string, result: CloseFlushResult) => unknown>('close:flushed'),
  recordingGuard: event<(capturing: boolean) => void>('recording:playback-guard'),
  beforePlayback: request<() => unknown>('recording:before-playback'),
  openFirewallSettings: request<() => boolean>('lan-firewall:open-settings'),
  claimFrame: request<(generation: number, receivedAt: number, globalStopRevision?: number) => boolean>(
    'pro-sync:claim-frame',
    { restart: 'start' },
  ),
  claimContent: request<(generation: number, revision: number, fingerprint: string) => boolean>(
    'pro-sync:claim-content',
    { restart: 'start' },
  ),
  claimStopAll: request<(generation: number, revision: number) => boolean>('pro-sync:claim-stop-all'),
  action: event<(dispatch: RemoteActionDispatch) => void>('pro-remote:action'),
  claimAction: request<(dispatchId: string) => boolean>('pro-remote:claim', { restart: 'start' }),
  acknowledgeAction: request<(dispatchId: string, result: RemoteActionResult) => boolean>('pro-remote:ack'),
}
