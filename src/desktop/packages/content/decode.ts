import type { ManifestContent, ShowContent } from './encode'
import { decodeShowSettings } from './settings/read-supported'
import type { ProjectCheck } from './shows/card-check'
import { supportedProjectContent } from './shows/fields'
import { restoreProjectContent } from './shows/join'
import { restoreTrackOptions } from './shows/track-options'

export interface DecodeOptions {
  /** The strict check of the format on one show; it throws in words. */
  readonly validateProject: ProjectCheck
}

/**
 * Joins the layers of a manifest whose core has passed the strict check. What doesn't fit, or comes from a later
 * release, is left out; it fails only when something is unsafe to read.
 */
export function decodeContent(
  { projects, settings, extensions }: ManifestContent,
  options: DecodeOptions,
): ShowContent {
  const shows = restoreProjectContent(projects, extensions, options)
  return {
    projects: supportedProjectContent(restoreTrackOptions(shows, extensions)),
    settings: decodeShowSettings(settings, extensions, shows),
  }
}
