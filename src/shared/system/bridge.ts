import { request, value } from '#shared/bridge/kinds'

export interface SystemVolume {
  supported: boolean
  /** 0 to 100. */
  volume: number | null
}

/** What the page knows of the computer, and asks of it. */
export const systemBridge = {
  ombrixDesktop: {
    isDesktop: value<true>(),
    platform: value<string>(),
    arch: value<string>(),
    copyText: request<(text: string) => true>('clipboard:write-text'),
    readCueClipboard: request<() => string>('clipboard:read-cue'),
    getSystemVolume: request<() => SystemVolume>('system-volume:get'),
    setSystemVolume: request<(volume: number) => SystemVolume>('system-volume:set'),
    /** Every output is gone: the system's sound service may have been started anew. */
    renewSound: request<() => void>('sound:renew'),
    /** An output was opened: what feeds it must not wait for other programs. */
    raiseSound: request<() => void>('sound:raise'),
    setPreventSleep: request<(enabled: boolean) => { active: boolean }>('power:prevent-sleep', {
      send: (enabled) => [Boolean(enabled)],
    }),
  },
}
