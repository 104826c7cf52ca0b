import { normalizeMonitorScale } from '#shared/stage/monitor-display'
import { clamp, isRecord } from '#shared/values'
import { fontSize } from '../common/cue-text'
import { kept } from '../common/storage'

const KEY = 'ombrix-phone-monitor-v1'
const MAX_NAME = 32
export const MAX_COMPENSATION_MS = 1000

/** The first of each list is what an unknown value becomes. */
const CHOICES = {
  view: ['monitor', 'assistant', 'lyrics'],
  layout: ['stage', 'dual', 'spectrum'],
  theme: ['auto', 'dark', 'light'],
  primary: ['remaining', 'elapsed'],
  language: ['auto', 'zh', 'en'],
} as const
const SECONDARY = ['hidden', 'remaining', 'elapsed'] as const
const FLAGS = ['precise', 'meters', 'info', 'assistantVibrate'] as const

type Choices = { readonly [Name in keyof typeof CHOICES]: (typeof CHOICES)[Name][number] }

/** How this browser shows the display; no request ever carries it. */
export interface Preferences extends Choices {
  readonly secondary: (typeof SECONDARY)[number]
  readonly spectrumVisible: boolean
  readonly precise: boolean
  readonly meters: boolean
  readonly info: boolean
  readonly assistantVibrate: boolean
  readonly assistantName: string
  /** Shows the playhead earlier, in milliseconds. */
  readonly compensation: number
  /** Letters of programme sheets, in px. */
  readonly programFont: number
  /** In percent. */
  readonly displayScale: number
  readonly lyricsFontScale: number
}

const USUAL = {
  view: 'monitor',
  layout: 'spectrum',
  theme: 'auto',
  primary: 'remaining',
  language: 'auto',
  precise: false,
  meters: true,
  info: false,
  assistantVibrate: false,
}

function stored(): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(kept.read(KEY) ?? '')
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

export function readPreferences(): Preferences {
  const given: Record<string, unknown> = { ...USUAL, ...stored() }
  const choices = Object.fromEntries(
    Object.entries(CHOICES).map(([name, values]) => [
      name,
      (values as readonly unknown[]).includes(given[name]) ? given[name] : values[0],
    ]),
  ) as unknown as Choices
  const flags = Object.fromEntries(FLAGS.map((name) => [name, given[name] === true])) as Record<
    (typeof FLAGS)[number],
    boolean
  >
  const { layout, primary } = choices
  // Older versions had one choice of three layouts in place of these two.
  const other = primary === 'remaining' ? 'elapsed' : 'remaining'
  const { secondary, spectrumVisible, assistantName, compensation } = given
  return {
    ...choices,
    ...flags,
    secondary: SECONDARY.find((one) => one === secondary) ?? (layout === 'stage' ? 'hidden' : other),
    spectrumVisible: typeof spectrumVisible === 'boolean' ? spectrumVisible : layout === 'spectrum',
    assistantName: typeof assistantName === 'string' ? assistantName.slice(0, MAX_NAME) : '',
    compensation: clamp(Number(compensation) || 0, -MAX_COMPENSATION_MS, MAX_COMPENSATION_MS),
    programFont: fontSize(given.programFont ?? null),
    displayScale: normalizeMonitorScale(given.displayScale),
    lyricsFontScale: normalizeMonitorScale(given.lyricsFontScale),
  }
}

export const keepPreferences = (preferences: Preferences): void =>
  kept.write(KEY, JSON.stringify(preferences))
