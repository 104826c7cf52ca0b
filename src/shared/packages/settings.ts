import type { OutputFx } from '../audio/output-fx'
import type { ShortcutMap } from '../keyboard/shortcuts'
import type { UiPreferences } from '../preferences/ui-preferences'
import type { ScheduleSettings } from '../schedule/records'

/** The settings that a show package can carry, in the order in which they are listed and applied. */
export const SECTIONS = ['general', 'outputFx', 'loudness', 'schedule'] as const
export type SectionId = (typeof SECTIONS)[number]

/** How the window looks and is operated. */
export interface GeneralSettings {
  readonly uiPreferences: UiPreferences
  readonly shortcuts: ShortcutMap
  /** Percent. */
  readonly uiScale: number
  readonly columns: number
  readonly gridRows: number
}

/** Packages from before the tube existed have none, and one at its defaults is left out. */
export type PortableFx = Omit<OutputFx, 'tube'> & Partial<Pick<OutputFx, 'tube'>>

export interface PortableShowSettings {
  readonly version: 1
  readonly general?: GeneralSettings | undefined
  readonly outputFx?: PortableFx | undefined
  /** The measurements themselves are on the cards. */
  readonly loudness?: { readonly version: 1 } | undefined
  /** Only rules that start something in the shows of the package. */
  readonly schedule?: ScheduleSettings | undefined
}

/** One section as the dialog lists it. */
export interface SettingsSection {
  readonly id: SectionId
  readonly label: string
  readonly summary: string
  /** Positions of the shows that it concerns; absent: it concerns the computer. */
  readonly projectIndices?: readonly number[] | undefined
  /** How many cards or rules it has in each of them. */
  readonly projectCounts?: readonly { readonly index: number; readonly count: number }[] | undefined
  readonly warning?: string | undefined
}

export interface SettingsPreview {
  readonly sections: readonly SettingsSection[]
  readonly availableSections: readonly SectionId[]
}

/** What the page applies after an import; loudness came with the cards. */
export type ImportedSettings = Pick<PortableShowSettings, 'general' | 'outputFx' | 'schedule'>
