import type { PortableShowSettings } from '#shared/packages/settings'
import type { Project } from '#shared/show/records'
import type { ShowPackageMedia } from '../format/manifest'
import { encodeShowSettings, SETTINGS_EXTENSION } from './settings/core'
import { encodeProjectContent, PROJECT_CONTENT_EXTENSION } from './shows/split'
import { encodeTrackOptions, TRACK_OPTIONS_EXTENSION } from './shows/track-options'

/** Shows with all that they have, and the settings that go along with them. */
export interface ShowContent {
  readonly projects: readonly Project[]
  readonly settings?: PortableShowSettings | undefined
}

/** The same, as a manifest holds it: a core for every release, and extensions for those that know them. */
export interface ManifestContent extends ShowContent {
  readonly extensions?: Readonly<Record<string, unknown>> | undefined
}

/**
 * Splits what is exported into the layers of a manifest. The shows have passed the strict check of the format;
 * it fails in words when something of them or of the settings can't be carried.
 */
export function encodeContent(
  { projects, settings }: ShowContent,
  media: readonly ShowPackageMedia[],
): ManifestContent {
  const { projects: core, extension: content } = encodeProjectContent(projects, media)
  const portable = encodeShowSettings(settings, projects, { coreProjects: core })
  const options = encodeTrackOptions(projects)
  const extensions = {
    ...(portable.extension && { [SETTINGS_EXTENSION]: portable.extension }),
    ...(options && { [TRACK_OPTIONS_EXTENSION]: options }),
    ...(content && { [PROJECT_CONTENT_EXTENSION]: content }),
  }
  return {
    projects: core,
    settings: portable.settings,
    ...(Object.keys(extensions).length > 0 && { extensions }),
  }
}
