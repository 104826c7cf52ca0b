import { clamp, isRecord } from '#shared/values'
import { normalizeUiTheme } from './ui-theme'

export const DEFAULT_PLAYED_COLOR = '#9B120D'

export const DEFAULT_CARD_COLOR_PRESETS: readonly string[] = [
  '#923D37',
  '#AE642C',
  '#7A8050',
  '#196860',
  '#386A92',
  '#52509A',
  '#71647F',
  '#A04F70',
]

/** Colours of tags. */
export const DEFAULT_COLOR_PRESETS: readonly string[] = [
  '#BE5451',
  '#BE7738',
  '#A39232',
  '#54834E',
  '#278D88',
  '#426EAF',
  '#805BA5',
  '#AD547F',
]

/** Widths of the side panels in px. */
export const PANEL_LIMITS = {
  sidebar: { min: 200, max: 380, initial: 220 },
  inspector: { min: 240, max: 480, initial: 330 },
} as const

export type SidePanel = keyof typeof PANEL_LIMITS

/** What a hidden side panel leaves, what divides a shown one from the library, and what the library needs. */
export const HIDDEN_PANEL_WIDTH = 32
export const PANEL_DIVIDER_WIDTH = 7
export const LIBRARY_MIN_WIDTH = 340
const USUAL_WORKSPACE_WIDTH = 1280

/** Repairs one stored value: what fails the rule becomes the default. */
type Rule<T> = (value: unknown) => T

const flag =
  (initial: boolean): Rule<boolean> =>
  (value) =>
    initial ? value !== false : value === true

const choice =
  <T extends string>(initial: T, ...others: T[]): Rule<T> =>
  (value) =>
    others.find((other) => other === value) ?? initial

const finite = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

const whole =
  (min: number, max: number, initial: number, step = 1): Rule<number> =>
  (value) =>
    finite(value) ? Math.round(clamp(value, min, max) / step) * step : initial

const seconds =
  (min: number, max: number, initial: number): Rule<number> =>
  (value) =>
    finite(value) ? Math.round(clamp(value, min, max) * 10) / 10 : initial

/** Out of range means the usual size, not the nearest one. */
const fontScale: Rule<number> = (value) => (finite(value) && value >= 0.5 && value <= 1.5 ? value : 1)

const isColor = (value: unknown): value is string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)

const color =
  (initial: string): Rule<string> =>
  (value) =>
    isColor(value) ? value.toUpperCase() : initial

/** A key chord such as "Mod+Shift+KeyA"; the empty text means unbound. */
const chord: Rule<string> = (value) =>
  typeof value === 'string' &&
  value.length <= 96 &&
  /^(Mod\+)?(Alt\+)?(Shift\+)?[A-Z][A-Za-z0-9]*$/.test(value)
    ? value
    : ''

/** Exactly eight colours, or a fresh copy of the defaults. */
export function normalizeColorPresets(
  value: unknown,
  defaults: readonly string[] = DEFAULT_COLOR_PRESETS,
): string[] {
  const usable = Array.isArray(value) && value.length === 8 && Array.from(value).every(isColor)
  return usable ? value.map((entry: string) => entry.toUpperCase()) : [...defaults]
}

export function panelWidth(value: unknown, kind: SidePanel): number {
  const { min, max, initial } = PANEL_LIMITS[kind]
  return whole(min, max, initial)(value)
}

type Fields = Record<string, Rule<unknown>>
type RecordOf<T extends Fields> = { [K in keyof T]: ReturnType<T[K]> }

function repair<T extends Fields>(fields: T, value: unknown): RecordOf<T> {
  const stored = isRecord(value) ? value : {}
  return Object.fromEntries(
    Object.entries(fields).map(([name, rule]) => [
      name,
      rule(Object.hasOwn(stored, name) ? stored[name] : undefined),
    ]),
  ) as RecordOf<T>
}

/** The entries that the footer shows; hiding one never turns its feature off. */
const FOOTER_SHORTCUTS = {
  remote: flag(true),
  board: flag(true),
  sync: flag(true),
  loudness: flag(true),
  recording: flag(true),
  fx: flag(true),
  lyrics: flag(true),
  timecode: flag(false),
  midi: flag(false),
  schedule: flag(false),
}

export type FooterShortcuts = RecordOf<typeof FOOTER_SHORTCUTS>

/** Every field of the record with its rule, in the order in which it is stored. */
const FIELDS = {
  locale: choice('zh', 'en'),
  theme: normalizeUiTheme,
  /** A double click on a music card plays it from its in point. */
  doubleClickPlay: flag(false),
  /** The library offers sending songs to phones. */
  songShareMenuEnabled: flag(false),
  /** Content zoom of the stage-assistant window, in percent. */
  stageAssistantWindowScale: whole(80, 250, 100, 10),
  musicNameFontScale: fontScale,
  musicTagFontScale: fontScale,
  musicListNameFontScale: fontScale,
  musicListTagFontScale: fontScale,
  /** Arrow keys and MIDI pass over note cards and programme sheets. */
  skipTextCues: flag(false),
  /** A standby room's song shows a status card in the category that it came from. */
  standbyStatusEnabled: flag(true),
  standbyStatusPlacement: choice('after-source', 'category-end'),
  waveformMagnifierEnabled: flag(true),
  /** Shows the speed and pitch tools; off leaves the cards as they are. */
  speedPitchEnabled: flag(true),
  smartChannelEnabled: flag(true),
  /** The library's levelling gain applies to playback. */
  loudnessEnabled: flag(true),
  footerShortcuts: (value: unknown) => repair(FOOTER_SHORTCUTS, value),
  programToolsCollapsed: flag(false),
  durationStatsEnabled: flag(false),
  durationStatsScope: choice('category', 'selection', 'project'),
  /** Counted between tracks, and added once. */
  durationGapSeconds: seconds(0, 3600, 0),
  durationExtraSeconds: seconds(0, 86400, 0),
  duckingEnabled: flag(false),
  /** The level kept while ducked, as a share of the master volume. */
  duckingPercent: whole(0, 100, 25),
  duckingShortcut: chord,
  waveformMarkerShortcut: chord,
  /** Space and the pause button pause with the card's fade-out time, Enter fades the selected card out. */
  postFadeOut: flag(false),
  /** Escape fades all music out before it stops. */
  escapeFadeOut: flag(false),
  escapeFadeOutSeconds: seconds(0.1, 30, 3),
  stopButtonFadeOut: flag(false),
  stopButtonFadeOutSeconds: seconds(0.1, 30, 3),
  /** The top clocks show hundredths of a second. */
  preciseTime: flag(false),
  /** Elapsed and remaining time trade places and sizes. */
  timeDisplaySwapped: flag(false),
  playedTrackStyle: flag(false),
  playedStripColor: color(DEFAULT_PLAYED_COLOR),
  playedCardColor: color(DEFAULT_PLAYED_COLOR),
  /** Each music card is filled with its accent colour. */
  fullCardColor: flag(false),
  cardColorPresets: (value: unknown) => normalizeColorPresets(value, DEFAULT_CARD_COLOR_PRESETS),
  tagColorPresets: (value: unknown) => normalizeColorPresets(value, DEFAULT_COLOR_PRESETS),
  /** The side panels can be resized and hidden. */
  flexibleLayout: (value: unknown) => value === undefined || value === true,
  sidebarHidden: flag(false),
  inspectorHidden: flag(false),
  importBarHidden: flag(false),
  libraryView: choice('grid', 'list'),
  libraryListSize: choice('standard', 'compact', 'comfortable', 'expanded'),
  sidebarWidth: (value: unknown) => panelWidth(value, 'sidebar'),
  inspectorWidth: (value: unknown) => panelWidth(value, 'inspector'),
}

/** The operator's interface preferences: one record for page, desktop side, show packages and computer sync. */
export type UiPreferences = RecordOf<typeof FIELDS>

export type Locale = UiPreferences['locale']

/** Any value in, a complete new record out: a field that fails its rule takes its default, the rest is kept. */
export function normalizeUiPreferences(value?: unknown): UiPreferences {
  return repair(FIELDS, value)
}

/** The widths at which the side panels are drawn; the saved ones never change by this. */
export function fitPanelWidths(
  availableWidth: number,
  preferences: unknown,
): { sidebar: number; inspector: number } {
  const saved = normalizeUiPreferences(preferences)
  const sidebar = extent(saved.sidebarHidden, saved.sidebarWidth, PANEL_LIMITS.sidebar.min)
  const inspector = extent(saved.inspectorHidden, saved.inspectorWidth, PANEL_LIMITS.inspector.min)

  const workspace = finite(availableWidth) && availableWidth > 0 ? availableWidth : USUAL_WORKSPACE_WIDTH
  const needed = sidebar.width + sidebar.divider + LIBRARY_MIN_WIDTH + inspector.divider + inspector.width
  const sidebarSpare = sidebar.width - sidebar.min
  const inspectorSpare = inspector.width - inspector.min
  const spare = sidebarSpare + inspectorSpare
  const reduction = Math.min(Math.max(0, needed - workspace), spare)
  if (reduction === 0) return { sidebar: sidebar.width, inspector: inspector.width }

  const fromSidebar = Math.min(sidebarSpare, Math.round((reduction * sidebarSpare) / spare))
  const fromInspector = Math.min(inspectorSpare, reduction - fromSidebar)
  return { sidebar: sidebar.width - fromSidebar, inspector: inspector.width - fromInspector }
}

function extent(hidden: boolean, width: number, min: number) {
  return hidden
    ? { width: HIDDEN_PANEL_WIDTH, min: HIDDEN_PANEL_WIDTH, divider: 0 }
    : { width, min, divider: PANEL_DIVIDER_WIDTH }
}
