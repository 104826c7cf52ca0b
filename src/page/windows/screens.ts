/** A screen of this computer, beside the others. */
export interface OneScreen extends EventTarget {
  readonly availLeft: number
  readonly availTop: number
  readonly availWidth: number
  readonly availHeight: number
}

/** Kept up to date by the browser, which tells `screenschange`. */
export interface Screens extends EventTarget {
  readonly screens: readonly OneScreen[]
  /** Where the main window is. */
  readonly currentScreen: OneScreen
}

declare global {
  interface Window {
    getScreenDetails?(): Promise<Screens>
  }
}

/** Null where the browser doesn't tell, or would have to ask the operator first. */
export async function readScreens(): Promise<Screens | null> {
  try {
    const { state } = await navigator.permissions.query({ name: 'window-management' as PermissionName })
    return (state === 'granted' && (await window.getScreenDetails?.())) || null
  } catch {
    return null
  }
}

export const screenOf = (view: Window): OneScreen => view.screen as unknown as OneScreen

export const isSameScreen = (one: OneScreen, other: OneScreen): boolean =>
  one.availLeft === other.availLeft && one.availTop === other.availTop
