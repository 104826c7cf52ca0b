import { request } from '#shared/bridge/kinds'
import type { Saved } from '#shared/bridge/records'
import type { PersistedState } from './records'

export interface LoadedState {
  version: 1
  /** Null when there is nothing that could be restored. */
  data: PersistedState | null
  updatedAt: string | null
  /** Why this is an older version: the newest file is not there, or it is damaged or of a newer program. */
  insteadOf?: 'missing' | 'unusable'
}

export interface SavedState extends Saved {
  updatedAt: string
}

/** The operator's library, whole at each save. */
export const showBridge = {
  ombrixDesktop: {
    loadState: request<() => LoadedState>('state:load'),
    saveState: request<(library: PersistedState) => SavedState>('state:save'),
  },
}
