import type { PersistedState, Project } from './records'

export const UI_SCALE_VALUES = [80, 90, 100, 110, 115, 120, 130, 140, 150, 160, 175, 180, 200] as const

export interface SavedFormOptions {
  /** Leaves out the waveform levels of stored media: the desktop side supplies them again. */
  readonly omitCachedLevels?: boolean | undefined
}

export type ProjectPreparer = (projects: readonly Project[], options?: SavedFormOptions) => readonly Project[]

/** What the operator has open, saved beside the shows. */
export type Workspace = Pick<
  PersistedState,
  'activeProjectId' | 'activeCategoryId' | 'selectedId' | 'volume' | 'outputDeviceId' | 'uiScale'
> &
  Partial<Pick<PersistedState, 'columns' | 'gridRows' | 'shortcuts'>>

export declare function preparePersistedProjects(
  projects: readonly Project[],
  options?: SavedFormOptions,
): readonly Project[]
export declare function createPersistedProjectPreparer(): ProjectPreparer
/** With `preparedProjects` the shows are taken as prepared already. */
export declare function makePersistedState(
  projects: readonly Project[],
  workspace: Workspace,
  options?: SavedFormOptions & { readonly preparedProjects?: readonly Project[] | undefined },
): PersistedState
export declare function normalizeVolume(value: unknown, fallback?: number): number
export declare function isValidUiScale(value: unknown): value is (typeof UI_SCALE_VALUES)[number]
