import type { SyncMeta } from './frames'
import type { SyncStatus } from './records'

interface Capability {
  readonly name: string
  /** Switches of a frame that only computers with it understand. */
  readonly switches?: readonly ('loudnessEnabled' | 'duckingEnabled' | 'lyricsEnabled')[]
  /** Marks settings that only computers with it can take over. */
  readonly settings?: `requires${string}`
}

/**
 * What a computer may say it understands. Older players know fewer, so a host sends each part only where
 * it is understood. Names and order are part of what computers say to each other.
 */
const CAPABILITIES = [
  { name: 'category-sequence-v1', settings: 'requiresSequenceMemory' },
  { name: 'playback-switches-v1', switches: ['duckingEnabled', 'lyricsEnabled'] },
  { name: 'cue-quick-phrases-v1', settings: 'requiresCueQuickPhrases' },
  /** Also shows with cards in no category. */
  { name: 'track-cue-data-v1', settings: 'requiresCueData' },
  /** Following one show, and pausing while the host has another one open. */
  { name: 'project-binding-v1' },
  { name: 'loudness-switch-v1', switches: ['loudnessEnabled'] },
  { name: 'track-font-scale-v1', settings: 'requiresFontScales' },
  { name: 'track-label-v1', settings: 'requiresTagLabels' },
  { name: 'track-channel-mode-v1', settings: 'requiresChannelMode' },
  { name: 'track-standby-target-v1', settings: 'requiresStandbyTargets' },
  { name: 'show-content-transfer-v1' },
  { name: 'global-stop-v1' },
  /** Following on with the cards that are there, while a change of the host's show comes. */
  { name: 'content-overlap-v1' },
  /** Settings as deflated text in Base64. */
  { name: 'packed-settings-v1', settings: 'requiresUnpacking' },
] as const satisfies readonly Capability[]

type Known = (typeof CAPABILITIES)[number]
type OfSettings = Extract<Known, { settings: string }>
type OfFrames = Extract<Known, { switches: unknown }>
export type SyncCapability = Known['name']
/** Which extensions a settings document makes use of. */
export type SettingsRequirements = { readonly [Name in OfSettings['settings']]?: true }

/** What this player understands. */
export const SUPPORTED_CAPABILITIES: readonly SyncCapability[] = CAPABILITIES.map(({ name }) => name)

const ofSettings = CAPABILITIES.filter((known): known is OfSettings => 'settings' in known)
const ofFrames = CAPABILITIES.filter((known): known is OfFrames => 'switches' in known)

/** Whoever names more is taken to understand nothing, by all players: none of them may ever name more. */
const MAX_ANNOUNCED = 16

/** What another computer says it understands, as far as this one knows it. */
export function channelCapabilities(announced: unknown): SyncCapability[] {
  if (!Array.isArray(announced) || announced.length > MAX_ANNOUNCED) return []
  return SUPPORTED_CAPABILITIES.filter((name) => announced.includes(name))
}

/** Whether a host may use something: it has followers, and each of them understands it. */
export function everyPeerSupports({ peers }: Pick<SyncStatus, 'peers'>, name: SyncCapability): boolean {
  return peers.length > 0 && peers.every(({ capabilities }) => capabilities.includes(name))
}

/** The extensions that the settings of a host may make use of now. */
export function usableRequirements(status: Pick<SyncStatus, 'peers'>): SettingsRequirements {
  const usable = ofSettings.filter(({ name }) => everyPeerSupports(status, name))
  return Object.fromEntries(usable.map(({ settings }) => [settings, true]))
}

/** Whether each mark is absent or set. */
export const validRequirements = (marks: { readonly [Name in keyof SettingsRequirements]: unknown }) =>
  ofSettings.every(({ settings }) => marks[settings] === undefined || marks[settings] === true)

/** Whether a computer with these capabilities can take over such settings. */
export const meetsRequirements = (marks: SettingsRequirements, capabilities: readonly SyncCapability[]) =>
  ofSettings.every(({ name, settings }) => !marks[settings] || capabilities.includes(name))

/** The state of the show without the switches that such a computer doesn't know. */
export function understoodMeta(meta: SyncMeta, capabilities: readonly SyncCapability[]): SyncMeta {
  const unknown = ofFrames
    .filter(({ name }) => !capabilities.includes(name))
    .flatMap(({ switches }) => switches)
  if (unknown.length === 0) return meta
  const understood: { -readonly [Name in keyof SyncMeta]: SyncMeta[Name] } = { ...meta }
  for (const name of unknown) delete understood[name]
  return understood
}
