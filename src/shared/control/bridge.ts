import { stored } from '#shared/settings/bridge'

/** MIDI and timecode. */
export const controlBridge = { settings: { control: stored<Record<string, unknown>>() } }
