import type { Project } from '#shared/show/records'
import type { ManifestContent, ShowContent } from './encode'
import { coreProject } from './fields'

export interface DecodeOptions {
  /** The strict check of the format on one show; it throws in words. */
  readonly validateProject: (project: Project) => void
}

/**
 * Joins the layers of a manifest whose core has passed the strict check. What doesn't fit, or comes from a later
 * release, is left out; it fails only when something is unsafe to read.
 */
export function decodeContent({ projects }: ManifestContent, _options: DecodeOptions): ShowContent {
  return { projects: projects.map(coreProject) }
}
