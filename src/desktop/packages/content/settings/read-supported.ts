/*
 * Reads the settings of a package as far as this release supports them, first from the core, then
 * from the extension with the core's result as fallback. Values are tried one by one: each is
 * normalised, and taken only if it comes out as it was given. A reader that can take nothing
 * answers undefined, and its section is left out. Only a record that is too large throws.
 */
import {
  type GeneralSettings,
  type PortableFx,
  type PortableShowSettings,
  SECTIONS,
  type SectionId,
} from '#shared/packages/settings'
import { normalizeUiPreferences } from '#shared/preferences/ui-preferences'
import { migrateUiTheme } from '#shared/preferences/ui-theme'
import { normalizeSchedule } from '#shared/schedule/document'
import { MAX_SCHEDULE_RULES, type ScheduleSettings } from '#shared/schedule/records'
import type { Project } from '#shared/show/records'
import { isRecord } from '#shared/values'
import { t } from '../../../text/localization'
import { distinctEntries, type Entry, extensionOf } from '../outside-data'
import { passes } from '../shows/card-check'
import { SETTINGS_EXTENSION } from './core'
import { portableFx } from './effects'
import { normalizeGeneral } from './general'
import { filterSchedule } from './schedule'
import { projectKnown, providedValuesMatch } from './shape'
import { jsonBytes, MAX_SETTINGS_BYTES, validateShowSettings } from './validate'

/**
 * Leaves room for what surrounds the settings in the extension; the settings inside still have to
 * keep to their own limit.
 */
const MAX_EXTENSION_BYTES = MAX_SETTINGS_BYTES + 1024

/** Sections, effects and rules have no version yet: what has one is of a later format. */
const isLater = (value: unknown) => isRecord(value) && Object.hasOwn(value, 'version')

/**
 * Records are merged member by member, and anything else given replaces what is known: {b: {c: 5}}
 * over {a: 1, b: {c: 2, d: 3}} gives {a: 1, b: {c: 5, d: 3}}.
 */
function mergeOver(known: unknown, given: unknown): unknown {
  if (!isRecord(known) || !isRecord(given)) return given
  const merged = Object.entries(given).map(([name, value]) => [name, mergeOver(known[name], value)])
  return { ...known, ...Object.fromEntries(merged) }
}

/**
 * The record with each given member that the normaliser leaves as it is; the other members keep their value. The
 * very record when nothing is taken.
 */
function withSupported<T extends object>(record: T, given: unknown, normalise: (value: unknown) => T): T {
  let current = record
  for (const [field, value] of Object.entries(isRecord(given) ? given : {})) {
    // An empty record provides no value, and taking it would make a new object that callers read
    // as a supported setting.
    if (isRecord(value) && Object.keys(value).length === 0) continue
    const name = field as keyof T
    // Each field is tried on top of those already taken. A uiScale that normalizeGeneral refuses
    // comes back as 100, doesn't match what was given, and leaves the current value in place.
    const { [name]: whole } = normalise({ ...current, [name]: mergeOver(current[name], value) })
    if (providedValuesMatch(value, whole)) current = { ...current, [name]: whole }
  }
  return current
}

const GENERAL = normalizeGeneral({})

function readSupportedGeneral(section: Entry, fallback?: GeneralSettings): GeneralSettings | undefined {
  const { uiPreferences: given, ...others } = projectKnown(section, GENERAL) as Entry
  // An earlier theme is migrated before the comparison, or the normaliser's answer could differ
  // from it and the theme would be lost.
  const preferences =
    isRecord(given) && 'theme' in given ? { ...given, theme: migrateUiTheme(given.theme) } : given
  const start = fallback ?? GENERAL
  // Preferences are read apart from the other members, so that each is judged by itself and not
  // all of them as one field.
  const uiPreferences = withSupported(start.uiPreferences, preferences, normalizeUiPreferences)
  const general = withSupported(start, others, normalizeGeneral)
  return uiPreferences === start.uiPreferences && general === start
    ? undefined
    : { ...general, uiPreferences }
}

const FX = portableFx({})

function readSupportedFx(section: Entry, fallback?: PortableFx): PortableFx | undefined {
  // The tube is no part of the start, so the result has one only if the package or the fallback
  // does.
  const { tube: _, ...usual } = FX
  // A component of a later format is left out here, and the other effects are still read.
  const known = Object.entries(section).filter(([, component]) => !isLater(component))
  const start = fallback ?? usual
  const fx = withSupported<PortableFx>(start, projectKnown(Object.fromEntries(known), FX), portableFx)
  return fx === start ? undefined : fx
}

const RANGES = [{ start: '', end: '' }]
const RULE = {
  ...normalizeSchedule({ rules: [{ id: 'any' }] }).rules[0],
  ...{ validFrom: '', validUntil: '', includeDates: RANGES, excludeDates: RANGES },
}

function readSupportedSchedule(
  { enabled, rules: given }: Entry,
  projects: readonly Project[],
): ScheduleSettings | undefined {
  // A list that is too long is refused as a whole, not cut.
  if (!Array.isArray(given) || given.length > MAX_SCHEDULE_RULES) return undefined
  // Rules that share an id are all dropped: of a, b and b only a is left. Each of the others is
  // normalised and matched to the shows alone, so a bad one costs only itself.
  const rules = [...distinctEntries(given, ({ id }) => id).values()].flatMap((rule) => {
    const known = projectKnown(rule, RULE)
    const [whole] = filterSchedule(normalizeSchedule({ rules: [known] }), projects).rules
    return whole && !isLater(rule) && providedValuesMatch(known, whole) ? [whole] : []
  })
  return rules.length > 0 ? { enabled: enabled === true, rules } : undefined
}

function readSection(
  id: SectionId,
  section: Entry,
  projects: readonly Project[],
  fallback: PortableShowSettings | undefined,
): unknown {
  // Loudness is the one section with a version of its own, so it must be handled before isLater
  // would refuse it.
  if (id === 'loudness') return section.version === 1 ? { version: 1 } : undefined
  if (isLater(section)) return undefined
  if (id === 'general') return readSupportedGeneral(section, fallback?.general)
  if (id === 'outputFx') return readSupportedFx(section, fallback?.outputFx)
  return readSupportedSchedule(section, projects)
}

/**
 * What this release can use of a settings record. Each section, and most of what is in it, is read by itself:
 * what doesn't fit, or is of a later release, is left out alone. Members that are missing are those of `fallback`.
 */
function readSupportedSettings(
  given: unknown,
  projects: readonly Project[],
  fallback?: PortableShowSettings,
): PortableShowSettings | undefined {
  if (given === undefined) return undefined
  if (jsonBytes(given) > MAX_SETTINGS_BYTES) throw new Error(t('演出包中的便携设置大小无效'))
  if (!isRecord(given) || given.version !== 1) return undefined
  const sections = SECTIONS.flatMap((id) => {
    const raw = given[id]
    const section = isRecord(raw) ? readSection(id, raw, projects, fallback) : undefined
    const record = { version: 1, [id]: section }
    // The final check sees a record with this section alone, so a failure leaves the others
    // untouched.
    return section && passes((one) => validateShowSettings(one, projects), record) ? [record] : []
  })
  return sections.length > 0 ? Object.assign({ version: 1 }, ...sections) : undefined
}

/** Joins the core of a package's settings with their extension. The shows are complete but for their options. */
export function decodeShowSettings(
  core: unknown,
  extensions: Entry | undefined,
  projects: readonly Project[],
): PortableShowSettings | undefined {
  const settings = readSupportedSettings(core, projects)
  const extension = extensionOf(extensions, SETTINGS_EXTENSION)
  if (!extension) return settings
  if (jsonBytes(extension) > MAX_EXTENSION_BYTES) throw new Error(t('演出包中的扩展设置大小无效'))
  const whole = readSupportedSettings(extension.settings, projects, settings)
  // A section read from the extension replaces that of the core; where the extension gives none,
  // the core's stays.
  return settings || whole ? { version: 1, ...settings, ...whole } : undefined
}
