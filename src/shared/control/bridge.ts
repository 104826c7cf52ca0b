import { stored } from '#shared/settings/bridge'
import type { ProControlConfig } from './config'

/** MIDI and timecode. */
export const controlBridge = { settings: { control: stored<ProControlConfig>() } }
