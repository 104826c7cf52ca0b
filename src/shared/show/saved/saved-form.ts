import { normalizeProjectLyrics } from '../../lyrics/card-lyrics'
import { patched } from '../../values'
import { normalizeAllTrackSlots } from '../cells/all-music-cells'
import { normalizeProjectMarkerLinks } from '../markers/marker-links'
import { type AudioTrack, isAudioTrack, type PersistedState, type Project, type Track } from '../records'
import { normalizeCueProject } from '../shows'
import { repairFields } from './card-rules'

/** Interface scales in percent. */
export const UI_SCALE_VALUES = [80, 90, 100, 110, 115, 120, 130, 140, 150, 160, 175, 180, 200] as const

const DEFAULT_VOLUME = 84
const DEFAULT_GRID = 3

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

/** The fields that the saved form of a card leaves out, since they can be had again. */
function unsavedFields(card: Track, omitCachedLevels: boolean): Partial<AudioTrack> {
  const fields: { -readonly [Field in keyof AudioTrack]?: undefined } = {}
  // The address of a file held in memory ends with the running page.
  if (card.mediaId || card.src?.startsWith('blob:')) fields.src = undefined
  if (card.originalMediaId) fields.originalSrc = undefined
  if (card.mediaId && omitCachedLevels) {
    fields.waveform = undefined
    fields.waveformDetail = undefined
    fields.seekIndexPending = undefined
  }
  return fields
}

function savedCard(card: Track, omitCachedLevels: boolean): Track {
  return isAudioTrack(card) ? patched<AudioTrack>(card, unsavedFields(card, omitCachedLevels)) : card
}

function savedProject(given: Project, omitCachedLevels: boolean): Project {
  const project = repairFields(
    normalizeProjectMarkerLinks(normalizeProjectLyrics(normalizeCueProject(given))),
  )
  const tracks = normalizeAllTrackSlots(project.tracks)
  return { ...project, tracks: tracks.map((card) => savedCard(card, omitCachedLevels)) }
}

/**
 * The shows as they are saved: repaired, in the order of their all-music cells, and without what can be had
 * again. No value of a card, category or show is left that the test of the library would refuse.
 */
export function preparePersistedProjects(
  projects: readonly Project[],
  options: SavedFormOptions = {},
): readonly Project[] {
  return projects.map((project) => savedProject(project, options.omitCachedLevels === true))
}

/** Every field that either record has holds the same value in both; lists and records by identity. */
function sameFields(a: object, b: object, ignored: readonly string[]): boolean {
  const before = a as Readonly<Record<string, unknown>>
  const after = b as Readonly<Record<string, unknown>>
  const same = (field: string) => Object.is(before[field], after[field]) || ignored.includes(field)
  return Object.keys(before).every(same) && Object.keys(after).every(same)
}

function savesTheSame(before: Project, after: Project, omitCachedLevels: boolean): boolean {
  if (before === after) return true
  if (!sameFields(before, after, ['tracks']) || before.tracks.length !== after.tracks.length) return false
  return after.tracks.every((card, index) => {
    const old = before.tracks[index]!
    if (card === old) return true
    const unsavedBefore = unsavedFields(old, omitCachedLevels)
    const unsaved = Object.keys(unsavedFields(card, omitCachedLevels)).filter(
      (field) => field in unsavedBefore,
    )
    return sameFields(old, card, unsaved)
  })
}

/**
 * A preparer that remembers its last answer: it prepares only the shows that would be saved differently, and
 * answers the very list as long as none would. Whether to save is decided by that identity.
 */
export function createPersistedProjectPreparer(): ProjectPreparer {
  let known = new Map<string, { readonly source: Project; readonly saved: Project }>()
  let last: readonly Project[] | null = null
  let lastOmitted: boolean | null = null
  return (projects, options = {}) => {
    const omitCachedLevels = options.omitCachedLevels === true
    if (omitCachedLevels !== lastOmitted) known.clear()
    lastOmitted = omitCachedLevels
    const result = projects.map((project) => {
      const entry = known.get(project.id)
      return entry && savesTheSame(entry.source, project, omitCachedLevels)
        ? entry.saved
        : savedProject(project, omitCachedLevels)
    })
    known = new Map(projects.map((source, index) => [source.id, { source, saved: result[index]! }]))
    const unchanged = last?.length === result.length && last.every((saved, index) => saved === result[index])
    if (!unchanged) last = result
    return last!
  }
}

/** The record of the whole library. With `preparedProjects` the shows are taken as prepared already. */
export function makePersistedState(
  projects: readonly Project[],
  workspace: Workspace,
  options: SavedFormOptions & { readonly preparedProjects?: readonly Project[] | undefined } = {},
): PersistedState {
  const { activeProjectId, activeCategoryId, selectedId, volume, outputDeviceId, uiScale, shortcuts } =
    workspace
  return {
    version: 1,
    projects: options.preparedProjects ?? preparePersistedProjects(projects, options),
    activeProjectId,
    activeCategoryId,
    selectedId,
    volume,
    outputDeviceId,
    uiScale,
    columns: workspace.columns ?? DEFAULT_GRID,
    gridRows: workspace.gridRows ?? DEFAULT_GRID,
    ...(shortcuts && { shortcuts }),
  }
}

/** Percent, 0 to 100. */
export function normalizeVolume(value: unknown, fallback = DEFAULT_VOLUME): number {
  // An absent or empty value is no volume, and must not read as silence.
  const volume =
    typeof value === 'number' || (typeof value === 'string' && value.trim()) ? Number(value) : NaN
  return Number.isFinite(volume) ? Math.min(100, Math.max(0, Math.round(volume))) : fallback
}

export function isValidUiScale(value: unknown): value is (typeof UI_SCALE_VALUES)[number] {
  return (UI_SCALE_VALUES as readonly unknown[]).includes(value)
}
