/*
 * Splits the settings of an export into a core that older releases accept and, where that core
 * says less, an extension with the whole. The settings are checked first, then reduced to the
 * legacy form, and each section of it must pass the legacy check by itself to enter the core.
 * Comparing the core with the input decides whether an extension is written. The legacy shape
 * therefore serves twice: it makes the core and it judges it.
 */
import { isDeepStrictEqual } from 'node:util'
import { normalizeShortcuts, type ShortcutAction } from '#shared/keyboard/shortcuts'
import { type PortableShowSettings, SECTIONS } from '#shared/packages/settings'
import type { UiTheme } from '#shared/preferences/ui-theme'
import type { ScheduleRule } from '#shared/schedule/records'
import type { Project } from '#shared/show/records'
import { t } from '../../../text/localization'
import { passes } from '../shows/card-check'
import { pickFields } from '../shows/fields'
import { normalizeGeneral } from './general'
import { projectKnown } from './shape'
import { validateShowSettings } from './validate'

/**
 * Written by the encoder and looked up by the decoder: under another name, the extension of
 * existing packages would be passed over and only their core read.
 */
export const SETTINGS_EXTENSION = 'ombrixlive.show-settings'

/**
 * Carries the complete settings, not just what the core lacks. The reader takes version 1 only.
 */
export interface SettingsExtension {
  readonly version: 1
  readonly settings: PortableShowSettings
}

/** What a record holds, for `projectKnown`. */
const members = (...names: string[]) => Object.fromEntries(names.map((name) => [name, true]))

/**
 * Used for both the legacy shape and the normalising of shortcuts, which must agree on the
 * actions.
 */
const LEGACY_ACTIONS: readonly ShortcutAction[] = [
  ...(['play', 'toggle', 'stop', 'previous', 'next'] as const),
  ...(['selectAll', 'copy', 'paste', 'duplicate', 'delete'] as const),
]
const LEGACY_BAND = members('frequency', 'q', 'type')

/** What the first release with settings in its packages knows of them. It never grows. */
const LEGACY_SETTINGS_SHAPE = {
  general: {
    uiPreferences: members(
      ...['locale', 'theme', 'doubleClickPlay', 'skipTextCues', 'playedTrackStyle', 'preciseTime'],
      ...['durationStatsEnabled', 'durationStatsScope', 'durationGapSeconds', 'durationExtraSeconds'],
      ...['duckingEnabled', 'duckingPercent', 'duckingShortcut', 'postFadeOut', 'escapeFadeOut'],
      ...['escapeFadeOutSeconds', 'stopButtonFadeOut', 'stopButtonFadeOutSeconds', 'timeDisplaySwapped'],
      ...['flexibleLayout', 'sidebarHidden', 'inspectorHidden', 'importBarHidden'],
      ...['libraryView', 'libraryListSize', 'sidebarWidth', 'inspectorWidth'],
    ),
    shortcuts: members(...LEGACY_ACTIONS),
    ...members('uiScale', 'columns', 'gridRows'),
  },
  outputFx: {
    enabled: true,
    spectrum: members('enabled'),
    eq: {
      ...members('enabled', 'low', 'lowMid', 'highMid', 'high'),
      bands: { low: LEGACY_BAND, lowMid: LEGACY_BAND, highMid: LEGACY_BAND, high: LEGACY_BAND },
    },
    compressor: members('enabled', 'threshold', 'ratio', 'knee', 'attack', 'release', 'makeup'),
  },
  loudness: members('version'),
  schedule: {
    enabled: true,
    rules: [
      members(
        ...['id', 'title', 'enabled', 'time', 'repeat', 'weekdays', 'date', 'projectId'],
        ...['categoryId', 'trackId', 'mode', 'priority', 'conflict'],
      ),
    ],
  },
}

/** That release knows no other days: it would run the rule without its limits. */
const isLegacyRule = ({ repeat, validFrom, validUntil, includeDates, excludeDates }: ScheduleRule): boolean =>
  ['daily', 'weekly', 'once'].includes(repeat) &&
  !validFrom &&
  !validUntil &&
  !includeDates?.length &&
  !excludeDates?.length

/** The settings as that release writes them. An action without a key is bound again: it knows no other. */
function legacyForm({ general, schedule, ...rest }: PortableShowSettings): PortableShowSettings {
  const legacy = {
    ...rest,
    ...(general && {
      general: {
        ...general,
        uiPreferences: { ...general.uiPreferences, theme: legacyTheme(general.uiPreferences.theme) },
        shortcuts: normalizeShortcuts(general.shortcuts, {
          actions: LEGACY_ACTIONS,
          preserveUnassigned: false,
        }),
      },
    }),
    ...(schedule && { schedule: { ...schedule, rules: schedule.rules.filter(isLegacyRule) } }),
  }
  // The shape lists sections only, so version is named beside it to stay in the result.
  return projectKnown(legacy, { version: true, ...LEGACY_SETTINGS_SHAPE }) as PortableShowSettings
}

/**
 * A show exported with 'graphite' has 'dark' in its core; the two then differ, and the extension
 * keeps 'graphite'.
 */
const legacyTheme = (theme: UiTheme): UiTheme => (theme === 'graphite' ? 'dark' : theme)

/** The strict check of that release: throws where it would refuse the whole package. */
function validateLegacyShowSettings(settings: PortableShowSettings, projects: readonly Project[]): void {
  const { general, ...others } = settings
  // The reduced general section lacks newer members, and legacyForm needs a complete one. Filling
  // it up and reducing it again must give back the same section, or it isn't in legacy form.
  const whole = { ...others, ...(general && { general: normalizeGeneral(general) }) }
  if (!isDeepStrictEqual(settings, legacyForm(whole))) throw new Error(t('演出导出设置无效'))
  validateShowSettings(others, projects)
}

export interface SplitSettings {
  readonly settings?: PortableShowSettings
  readonly extension?: SettingsExtension
}

/** Splits settings into a core for every release and, where it says less, the whole of them. */
export function encodeShowSettings(
  settings: PortableShowSettings | undefined,
  projects: readonly Project[],
  { coreProjects = projects }: { readonly coreProjects?: readonly Project[] } = {},
): SplitSettings {
  // Without settings both parts are missing, which differs from a core that has lost all its
  // sections.
  if (!settings) return {}
  validateShowSettings(settings, projects)
  const legacy = legacyForm(settings)
  // Each section is tried alone, against the shows as the core has them, so one that an older
  // release would refuse costs only itself and not the whole package.
  const sections = SECTIONS.map((id) => pickFields(legacy, ['version', id])).filter((section) =>
    passes((one) => validateLegacyShowSettings(one, coreProjects), section),
  )
  // Each part holds version and at most one section, so none overwrites another; the first object
  // keeps the version even when no section passes.
  const core: PortableShowSettings = Object.assign({ version: 1 }, ...sections)
  return isDeepStrictEqual(core, settings)
    ? { settings: core }
    : { settings: core, extension: { version: 1, settings } }
}
