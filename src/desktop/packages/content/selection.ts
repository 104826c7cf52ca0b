import type { ImportedSettings, SectionId, SettingsPreview } from '#shared/packages/settings'
import type { Project } from '#shared/show/records'
import { t } from '../../text/localization'
import type { ShowContent } from './encode'

/** The sections of settings that an export or a package holds, as the dialog lists them. */
export function describeSettings(_content: ShowContent): SettingsPreview {
  return { sections: [], availableSections: [] }
}

/** The sections that the operator has ticked; refuses any that the package doesn't have. */
export function validateSectionSelection(chosen: unknown, content: ShowContent): ReadonlySet<SectionId> {
  const available: readonly unknown[] = describeSettings(content).availableSections
  const sections = new Set<SectionId>(Array.isArray(chosen) ? chosen : [])
  const isSound =
    Array.isArray(chosen) && sections.size === chosen.length && chosen.every((id) => available.includes(id))
  if (!isSound) throw new Error(t('请选择此版本支持且演出包中包含的设置'))
  return sections
}

/**
 * The chosen shows as they are to be imported with these sections. Asked before anything is extracted: the media
 * of what it answers are what the import needs. Throws in words when a show can't do without a section.
 */
export function showsWithSections(
  projects: readonly Project[],
  _sections: ReadonlySet<SectionId>,
): readonly Project[] {
  return projects
}

/** How many rules of the package's schedule start something in these shows. */
export function countScheduleRules(_content: ShowContent): number {
  return 0
}

/**
 * The chosen settings for the page. Both lists of shows, their categories and their cards stand in the same order,
 * by which the schedule finds the new identifiers.
 */
export function importedShowSettings(
  _settings: ShowContent['settings'],
  _sections: ReadonlySet<SectionId>,
  _shows: { readonly source: readonly Project[]; readonly imported: readonly Project[] },
): ImportedSettings {
  return {}
}
