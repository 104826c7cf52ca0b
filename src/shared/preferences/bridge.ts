import { request, value } from '#shared/bridge/kinds'
import type { Saved } from '#shared/bridge/records'
import type { UiPreferences } from './ui-preferences'

/** Panel layout and the like, known before the first frame; raw, to be normalised by the page. */
export type InitialUiPreferences = Readonly<
  Pick<UiPreferences, 'locale' | 'theme' | 'doubleClickPlay' | 'postFadeOut'> &
    Partial<Record<keyof UiPreferences, unknown>>
>

export const preferencesBridge = {
  ombrixDesktop: {
    initialUiPreferences: value<InitialUiPreferences>(),
    getUiPreferences: request<() => UiPreferences>('ui-preferences:get'),
    setUiPreferences: request<(preferences: UiPreferences) => Saved>('ui-preferences:set'),
  },
}
