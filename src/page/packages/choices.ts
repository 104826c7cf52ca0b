import { REFUSED_IN_NAMES } from '#shared/packages/file-names'
import type { ShowSummary } from '#shared/packages/records'
import type { SettingsSection } from '#shared/packages/settings'
import { cutText } from '#shared/text/cut'
import type { PackageMode } from './state'

export const MAX_FOLDER_NAME = 80

type Chosen = readonly ShowSummary[]

export const countTracks = (projects: Chosen): number =>
  projects.reduce((sum, { trackCount }) => sum + trackCount, 0)

/** How many cards or rules the section has in these shows; undefined for one that concerns the computer. */
export function countOf({ projectCounts }: SettingsSection, projects: Chosen): number | undefined {
  const chosen = new Set(projects.map(({ index }) => index))
  return projectCounts?.reduce((sum, { index, count }) => sum + (chosen.has(index) ? count : 0), 0)
}

/** The sections that have something to do with the chosen shows. */
export function shownSections(
  sections: readonly SettingsSection[],
  projects: Chosen,
  mode: PackageMode,
): readonly SettingsSection[] {
  return sections.filter((section) => {
    const { projectIndices } = section
    const concerns = !projectIndices || projects.some(({ index }) => projectIndices.includes(index))
    return concerns && !(mode === 'export' && countOf(section, projects) === 0)
  })
}

/** A folder named like the only show, as far as every system accepts that; empty when nothing is left. */
export function proposedFolderName(projects: Chosen): string {
  const name = projects.length === 1 ? projects[0]!.name : ''
  const usable = name
    .replace(REFUSED_IN_NAMES, ' ')
    .trim()
    .replace(/[. ]+$/, '')
  return cutText(usable, MAX_FOLDER_NAME)
}
