import { event, local, onWindows, request } from '#shared/bridge/kinds'
import type { UiTheme } from '#shared/preferences/ui-theme'

/** What the page answers when the window wants to close. `lost` is what can't be saved, for the operator to read. */
export type CloseFlushResult = { ok: true; lost?: string } | { ok: false; message: string }

export interface ProWindowState {
  id: string
  fullscreen: boolean
  visible: boolean
}

export type ProWindowAction = 'fullscreen' | 'minimise' | 'focus' | 'close'

function readFlag(value: unknown): [boolean] | null {
  return typeof value === 'boolean' ? [value] : null
}

/** The player's own window, and those that its page has opened. */
export const windowsBridge = {
  ombrixDesktop: {
    onWindowDragRecovery: onWindows(
      event<() => void>('window:drag-recovery', {
        needsFunction: 'Window drag handler must be a function',
        receive: () => [],
      }),
    ),
    /** Keeps one handler, which saves before the window closes and may answer what it can't; a later one replaces it. */
    onBeforeClose: local<(save: () => unknown) => () => void>(),
    getWindowVisibility: request<() => boolean>('window:visible'),
    onWindowVisibility: event<(visible: boolean) => void>('window:visibility', {
      needsFunction: 'Window visibility handler must be a function',
      receive: readFlag,
    }),
    toggleFullScreen: request<() => { supported: boolean; fullScreen: boolean }>('window:toggle-full-screen'),
    minimizeWindow: request<() => { supported: boolean }>('window:minimize'),
    toggleMaximizeWindow: request<() => { supported: boolean; maximized: boolean }>('window:toggle-maximize'),
    closeWindow: request<() => { supported: boolean }>('window:close'),
    /** In front of the page's further windows, and with the keys. */
    focusWindow: request<() => boolean>('window:focus'),
  },
  ombrixProWindows: {
    setTheme: request<(id: string, theme: UiTheme) => boolean>('pro-window:theme'),
    command: request<(id: string, action: ProWindowAction) => boolean>('pro-window:command'),
    getState: request<(id: string) => ProWindowState | null>('pro-window:state'),
    onState: event<(state: ProWindowState) => void>('pro-window:changed'),
  },
  relays: {
    closeFlush: event<(requestId: string) => void>('close:flush'),
    closeFlushed: request<(requestId: string, result: CloseFlushResult) => unknown>('close:flushed'),
  },
}
