/*
 * Carries interface preferences into a new window as command-line strings and reads them back.
 * `startArguments` writes four plain flags and one encoded JSON snapshot; `readStartArguments`
 * takes language, theme and two switches from the flags and the remaining layout fields from the
 * snapshot. A damaged snapshot therefore costs the layout but not the flags.
 */
import type { InitialUiPreferences } from '#shared/preferences/bridge'
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { MonitorDisplaySnapshot } from '#shared/stage/monitor-display'
import { isRecord } from '#shared/values'

/**
 * Writer and reader share these prefixes, and the equals sign is part of each, since values are
 * appended directly.
 */
const LOCALE = '--ombrix-locale='
const THEME = '--ombrix-theme='
const DOUBLE_CLICK_PLAY = '--ombrix-double-click-play='
const POST_FADE_OUT = '--ombrix-post-fade-out='
const SNAPSHOT = '--ombrix-ui-preferences='

/**
 * What the main window is opened with: the page draws its first frame in the operator's layout,
 * theme and language without asking for them.
 */
export function startArguments(preferences: UiPreferences, monitorDisplay: MonitorDisplaySnapshot): string[] {
  // Encoding the JSON keeps spaces, quotes and non-ASCII text out of the raw argument.
  return [
    LOCALE + preferences.locale,
    THEME + preferences.theme,
    DOUBLE_CLICK_PLAY + preferences.doubleClickPlay,
    POST_FADE_OUT + preferences.postFadeOut,
    SNAPSHOT + encodeURIComponent(JSON.stringify({ ...preferences, monitorDisplay })),
  ]
}

const isTrue = (value: unknown) => value === true
/**
 * On by default: undefined and true give true, while false or null gives false. This applies only
 * if a snapshot was read.
 */
const unlessSet = (value: unknown) => value === undefined || value === true
const raw = (value: unknown) => value

/** The fields that shape the first frame; ranges are the business of the page's normaliser. */
const SNAPSHOT_FIELDS = {
  preciseTime: isTrue,
  songShareMenuEnabled: isTrue,
  timeDisplaySwapped: isTrue,
  escapeFadeOut: isTrue,
  stopButtonFadeOut: isTrue,
  fullCardColor: isTrue,
  playedTrackStyle: isTrue,
  sidebarHidden: isTrue,
  inspectorHidden: isTrue,
  importBarHidden: isTrue,
  flexibleLayout: unlessSet,
  stageAssistantWindowScale: raw,
  escapeFadeOutSeconds: raw,
  stopButtonFadeOutSeconds: raw,
  playedStripColor: raw,
  playedCardColor: raw,
  sidebarWidth: raw,
  inspectorWidth: raw,
  libraryView: raw,
  libraryListSize: raw,
} satisfies Partial<Record<keyof UiPreferences, (value: unknown) => unknown>>

export interface StartValues {
  initialUiPreferences: InitialUiPreferences
  initialMonitorPreferences: MonitorDisplaySnapshot | undefined
}

/**
 * Flags must match as whole arguments, so an absent or unknown locale gives 'zh' and an unknown
 * theme gives 'light'. They are spread after the snapshot fields and would win over them. Monitor
 * preferences need version 1 and a `monitors` record, else they are undefined.
 */
export function readStartArguments(args: readonly string[]): StartValues {
  const snapshot = readSnapshot(args)
  const monitors = snapshot?.monitorDisplay
  return {
    initialUiPreferences: Object.freeze({
      ...(snapshot &&
        Object.fromEntries(
          Object.entries(SNAPSHOT_FIELDS).map(([name, take]) => [name, take(snapshot[name])]),
        )),
      locale: args.includes(`${LOCALE}en`) ? 'en' : 'zh',
      theme: args.includes(`${THEME}dark`)
        ? 'dark'
        : args.includes(`${THEME}graphite`)
          ? 'graphite'
          : 'light',
      doubleClickPlay: args.includes(`${DOUBLE_CLICK_PLAY}true`),
      postFadeOut: args.includes(`${POST_FADE_OUT}true`),
    }),
    initialMonitorPreferences:
      isRecord(monitors) && monitors.version === 1 && isRecord(monitors.monitors)
        ? (monitors as unknown as MonitorDisplaySnapshot)
        : undefined,
  }
}

/**
 * Uses the first argument with the prefix. No such argument, or JSON that is not a record, gives
 * undefined.
 */
function readSnapshot(args: readonly string[]): Record<string, unknown> | undefined {
  const text = args.find((argument) => argument.startsWith(SNAPSHOT))?.slice(SNAPSHOT.length)
  if (text === undefined) return undefined
  // Both steps can throw: `decodeURIComponent` on a broken percent sequence, `JSON.parse` on
  // cut-off text. Either way the window still gets its flag values.
  try {
    const value: unknown = JSON.parse(decodeURIComponent(text))
    return isRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}
