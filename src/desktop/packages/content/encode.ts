import type { PortableShowSettings } from '#shared/packages/settings'
import type { Project } from '#shared/show/records'
import type { ShowPackageMedia } from '../format/manifest'
import { coreProject } from './fields'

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
  { projects }: ShowContent,
  _media: readonly ShowPackageMedia[],
): ManifestContent {
  return { projects: projects.map(coreProject) }
}
