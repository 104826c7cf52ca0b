import { type AudioTrack, isNoteTrack, type Project, SORT_MODES, type Track } from '#shared/show/records'
import { normalizeProjectSequence } from '#shared/show/shows'
import { t } from '../../../text/localization'
import { projectValidator } from '../../format/check-manifest'
import type { ShowPackageMedia } from '../../format/manifest'
import { type ProjectCheck, passes, showsOfOneCard, withAccepted } from './card-check'
import {
  BASE_AUDIO_KEYS,
  CORE_AUDIO_OPTION_KEYS,
  CORE_CATEGORY_KEYS,
  CORE_PROJECT_KEYS,
  CURRENT_PROJECT_EXTENSION_KEYS,
  coreCard,
  pickFields,
} from './fields'

export const PROJECT_CONTENT_EXTENSION = 'ombrixlive.project-content'

/** Cards of one show. */
export const MAX_EXTENSION_TRACKS = 100_000

/** What the core of one show can't hold. Only what there is stands in it, beside what binds it to its show. */
export interface ProjectContentRecord {
  readonly id: string | null
  /** The position of the show in the package. */
  readonly index: number
  /** The core says false when only some cards play in order: an older release would play them all. */
  readonly sequentialEnabled?: boolean
  readonly options?: Partial<Project>
  readonly tracks?: readonly { readonly id: string; readonly options: Partial<AudioTrack> }[]
  /** Text cards with their position among all cards of the show. */
  readonly cues?: readonly { readonly index: number; readonly track: Track }[]
}

export interface ProjectContentExtension {
  readonly version: 1
  readonly projects: readonly ProjectContentRecord[]
}

const SINGLE_OPTIONS = CORE_AUDIO_OPTION_KEYS.map((field) => [field])

interface SplitCards {
  readonly core: readonly Track[]
  readonly tracks: NonNullable<ProjectContentRecord['tracks']>
  readonly cues: NonNullable<ProjectContentRecord['cues']>
}

/**
 * Splits shows into a core that the readers of every release accept, and a record of what is left. `validate` is
 * the check of the strictest of them; a show that it refuses whole is taken apart until it does.
 */
export function encodeProjectContent(
  projects: readonly Project[],
  media: readonly ShowPackageMedia[],
  validate: ProjectCheck = projectValidator(media),
): { projects: readonly Project[]; extension?: ProjectContentExtension | undefined } {
  const records: ProjectContentRecord[] = []
  const cores = projects.map((given, index) => {
    const project = normalizeProjectSequence(given)
    const { sequentialTrackIds, sequential } = project
    const { core, tracks, cues } = splitCards(project, validate)
    const options = pickFields<Partial<Project>>(project, CURRENT_PROJECT_EXTENSION_KEYS)
    const rest = {
      ...(sequentialTrackIds && { sequentialEnabled: sequential === true }),
      ...(Object.keys(options).length > 0 && { options }),
      ...(tracks.length > 0 && { tracks }),
      ...(cues.length > 0 && { cues }),
    }
    if (Object.keys(rest).length > 0) records.push({ id: project.id ?? null, index, ...rest })
    return { ...coreFrame(project), tracks: core }
  })
  return { projects: cores, ...(records.length > 0 && { extension: { version: 1, projects: records } }) }
}

/** What every release knows of the show, cards aside. */
function coreFrame(project: Project): Project {
  const core = pickFields(project, CORE_PROJECT_KEYS)
  return {
    ...core,
    ...(project.sequentialTrackIds && { sequential: false }),
    ...(core.sortMode && !SORT_MODES.includes(core.sortMode) && { sortMode: 'manual' }),
    categories: project.categories.map((category) => pickFields(category, CORE_CATEGORY_KEYS)),
  }
}

function splitCards(project: Project, validate: ProjectCheck): SplitCards {
  if (project.tracks.length > MAX_EXTENSION_TRACKS) {
    throw new Error(t('演出中的卡片数量超过扩展设置上限'))
  }
  const cards = project.tracks.map(coreCard)
  const frame = coreFrame(project)
  if (passes(validate, { ...frame, tracks: cards })) return { core: cards, tracks: [], cues: [] }
  const alone = showsOfOneCard(frame)
  const core: Track[] = []
  const tracks: SplitCards['tracks'][number][] = []
  const cues: SplitCards['cues'][number][] = []
  for (const [index, card] of cards.entries()) {
    if (passes(validate, alone(card))) {
      core.push(card)
    } else if (isNoteTrack(card)) {
      cues.push({ index, track: card })
    } else {
      const base = pickFields(card, BASE_AUDIO_KEYS)
      // Without it the card can't be exported at all.
      validate(alone(base))
      const accepted = withAccepted(base, card, SINGLE_OPTIONS, (part) => passes(validate, alone(part)))
      const left = Object.keys(card).filter((field) => !Object.hasOwn(accepted, field))
      core.push(accepted)
      tracks.push({ id: card.id, options: pickFields<Partial<AudioTrack>>(card, left) })
    }
  }
  return { core, tracks, cues }
}
