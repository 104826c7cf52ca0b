import type {
  ImportedSettings,
  PortableShowSettings,
  SectionId,
  SettingsPreview,
  SettingsSection,
} from '#shared/packages/settings'
import type { Project } from '#shared/show/records'
import { fill } from '#shared/text/fill'
import { t } from '../../text/localization'
import type { ShowContent } from './encode'
import { boundLoudness, countLoudness, hasLoudness, withoutLoudness } from './settings/loudness'
import { filterSchedule, remapSchedule, type ShowPairs } from './settings/schedule'

/** The shows that a section concerns, with how much it has in each of them. */
function concerned(projects: readonly Project[], count: (project: Project) => number) {
  const projectCounts = projects
    .map((project, index) => ({ index, count: count(project) }))
    .filter((entry) => entry.count > 0)
  return { projectIndices: projectCounts.map(({ index }) => index), projectCounts }
}

type Describe = (content: ShowContent) => Omit<SettingsSection, 'id'> | undefined

/** Texts stay in Chinese with their numbers filled in: the page translates them. */
const SECTIONS: readonly (readonly [SectionId, Describe])[] = [
  [
    'general',
    ({ settings }) =>
      settings?.general && {
        label: '通用设置',
        summary: '外观、播放操作、快捷键、界面缩放与卡片布局',
      },
  ],
  [
    'outputFx',
    ({ settings }) =>
      settings?.outputFx && {
        label: '输出效果器',
        summary: settings.outputFx.tube
          ? '均衡器、电子管染色、压缩器和频谱显示设置'
          : '均衡器、压缩器和频谱显示设置',
      },
  ],
  ['loudness', ({ projects }) => describeLoudness(projects)],
  ['schedule', ({ settings, projects }) => describeSchedule(settings?.schedule, projects)],
]

function describeLoudness(projects: readonly Project[]): ReturnType<Describe> {
  const cards = projects.flatMap(({ tracks }) => tracks.filter(hasLoudness))
  if (cards.length === 0) return undefined
  return {
    label: '统一响度',
    summary: fill('{0} 首曲目的响度测量与统一设置', [cards.length]),
    ...concerned(projects, countLoudness),
    ...(cards.some(boundLoudness) && {
      warning: '此旧包含无法单独还原响度的音频；取消响度前，请在原电脑保留原始素材并使用新版重新处理、导出。',
    }),
  }
}

function describeSchedule(
  schedule: PortableShowSettings['schedule'],
  projects: readonly Project[],
): ReturnType<Describe> {
  if (!schedule || schedule.rules.length === 0) return undefined
  const rulesOf = ({ id }: Project) => schedule.rules.filter(({ projectId }) => projectId === id).length
  return {
    label: '定时播放',
    summary: fill('{0} 条计划，仅导入所选演出对应的计划', [schedule.rules.length]),
    ...concerned(projects, rulesOf),
  }
}

/** The sections of settings that an export or a package holds, as the dialog lists them. */
export function describeSettings(content: ShowContent): SettingsPreview {
  const sections = SECTIONS.flatMap(([id, describe]) => {
    const section = describe(content)
    return section ? [{ id, ...section }] : []
  })
  return { sections, availableSections: sections.map(({ id }) => id) }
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
export const showsWithSections = (
  projects: readonly Project[],
  sections: ReadonlySet<SectionId>,
): readonly Project[] => (sections.has('loudness') ? projects : projects.map(withoutLoudness))

/** How many rules of the package's schedule start something in these shows. */
export const countScheduleRules = ({ settings, projects }: ShowContent): number =>
  settings?.schedule ? filterSchedule(settings.schedule, projects).rules.length : 0

/** The chosen settings for the page; loudness has come with the cards. */
export function importedShowSettings(
  settings: ShowContent['settings'],
  sections: ReadonlySet<SectionId>,
  shows: ShowPairs,
): ImportedSettings {
  const { general, outputFx, schedule } = settings ?? {}
  const remapped = schedule && sections.has('schedule') ? remapSchedule(schedule, shows) : undefined
  return {
    ...(general && sections.has('general') && { general }),
    ...(outputFx && sections.has('outputFx') && { outputFx }),
    ...(remapped && remapped.rules.length > 0 && { schedule: remapped }),
  }
}
