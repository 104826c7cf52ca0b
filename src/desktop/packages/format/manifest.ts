import type { PortableShowSettings } from '#shared/packages/settings'
import type { Project } from '#shared/show/records'

export const PACKAGE_FORMAT = 'ombrix-show-package'
/** A manifest with one show in `project`. */
export const PACKAGE_VERSION = 1
/** A manifest with a list of shows in `projects`. */
export const BUNDLE_VERSION = 2

/** Its own name in the archive. */
export const MANIFEST_ENTRY = 'manifest.json'

/** One file of music in the archive. */
export interface ShowPackageMedia {
  /** SHA-256 of its bytes. */
  readonly mediaId: string
  /** Its name in the archive. */
  readonly entry: string
  /** The name that the operator knows; its extension tells the type on import. */
  readonly fileName: string
  readonly size: number
}

/**
 * The first file of a package. Its shows and settings hold a core that every release reads; what came later
 * travels in `extensions`, which a reader that doesn't know them leaves alone.
 */
export type ShowPackageManifest = {
  readonly format: typeof PACKAGE_FORMAT
  /** ISO 8601 */
  readonly exportedAt: string
  readonly settings?: PortableShowSettings | undefined
  readonly media: readonly ShowPackageMedia[]
  readonly extensions?: Readonly<Record<string, unknown>> | undefined
} & (
  | { readonly version: typeof PACKAGE_VERSION; readonly project: Project }
  | { readonly version: typeof BUNDLE_VERSION; readonly projects: readonly Project[] }
)
