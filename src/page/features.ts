import type { ComponentType, LazyExoticComponent } from 'react'
import type { FooterShortcuts } from '#shared/preferences/ui-preferences'
import { midiFeature } from './control/feature'
import { loudnessFeature } from './effects/loudness/feature'
import { fxFeature } from './effects/rack/feature'
import { lyricsFeature } from './lyrics/feature'
import type { Program } from './program'
import { recordingFeature } from './recording/feature'
import { remoteFeature } from './remote/feature'
import { scheduleFeature } from './schedule/feature'
import { boardFeature } from './stage/feature'
import { syncFeature } from './sync/feature'
import { timecodeFeature } from './timecode/feature'

export type FeatureId = keyof FooterShortcuts

interface Entry {
  readonly id: FeatureId
  /** On the footer's button; a source text, as all of these. */
  readonly label: string
  readonly title: string
  readonly detail: string
  /** A hook: whether it runs now. */
  readonly useOn: () => boolean
  /** In place of `label`, when the button tells more than the name. */
  readonly state?: ComponentType
  /** Beside the button, and there without it too. */
  readonly beside?: ComponentType
}

/** One feature, as footer and function menu show it. It has a panel in the function menu, or does something at once. */
export type Feature = Entry &
  (
    | { readonly panel: LazyExoticComponent<ComponentType>; readonly open?: never }
    | { readonly open: (program: Program) => void; readonly panel?: never }
  )

/** In the order in which footer and function menu show them. */
export const FEATURES: readonly Feature[] = [
  remoteFeature,
  boardFeature,
  syncFeature,
  loudnessFeature,
  recordingFeature,
  fxFeature,
  lyricsFeature,
  timecodeFeature,
  midiFeature,
  scheduleFeature,
]
