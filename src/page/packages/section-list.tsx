import type { ShowSummary } from '#shared/packages/records'
import type { SectionId, SettingsSection } from '#shared/packages/settings'
import { Badge } from '../controls/badge'
import { CheckBox } from '../controls/choice'
import { Icon } from '../controls/icon'
import { t } from '../text/i18n'
import { countOf } from './choices'
import type { PackageMode } from './state'
import './package-list.css'

interface SectionListProps {
  mode: PackageMode
  /** Those that concern the chosen shows. */
  sections: readonly SettingsSection[]
  shows: readonly ShowSummary[]
  disabled: boolean
  wanted: ReadonlySet<SectionId>
  onToggle: (id: SectionId) => void
}

/** The settings that go into a package, or can be taken out of one. */
export function SectionList({ mode, sections, shows, disabled, wanted, onToggle }: SectionListProps) {
  const exports = mode === 'export'
  const about = exports ? '自动包含' : '包内已有 · 默认选中'
  return (
    <section className="package-part">
      <header>
        <h2>
          {!exports && <i>02</i>}
          {t(exports ? '随包保存的设置' : '附加设置')}
        </h2>
        {sections.length > 0 && <span className="soft">{t(about)}</span>}
      </header>
      {sections.length === 0 && <p>{t('此演出包没有附加设置，仅恢复演出与音乐。')}</p>}
      <div className="package-list">
        {sections.map((section) =>
          exports ? (
            <div key={section.id} className="choice">
              <Icon name="check" />
              <SectionText section={section} summary={exportedSummary(section, shows)} />
              <Badge>{t('已包含')}</Badge>
            </div>
          ) : (
            <CheckBox
              key={section.id}
              checked={wanted.has(section.id)}
              disabled={disabled}
              onChange={() => onToggle(section.id)}
            >
              <SectionText section={section} summary={t(section.summary)} />
            </CheckBox>
          ),
        )}
      </div>
      {!exports && sections.length > 0 && <p className="note">{noteFor(sections)}</p>}
    </section>
  )
}

function SectionText({ section, summary }: { section: SettingsSection; summary: string }) {
  const { label, warning } = section
  return (
    <span className="section-text">
      <strong>{t(label)}</strong>
      <small>{summary}</small>
      {warning && <small className="warning">{t(warning)}</small>}
    </span>
  )
}

const EXPORTED: Partial<Record<SectionId, readonly [uncounted: string, counted: string]>> = {
  loudness: ['保存所选演出的响度分析与增益。', '{0} 首曲目的响度测量与统一设置'],
  schedule: ['保存与所选演出关联的定时计划。', '{0} 条计划，与所选演出一同保存'],
}

function exportedSummary(section: SettingsSection, shows: readonly ShowSummary[]): string {
  const texts = EXPORTED[section.id]
  if (!texts) return t(section.summary)
  const count = countOf(section, shows)
  return count === undefined ? t(texts[0]) : t(texts[1], [count])
}

const NOTES: readonly [concerned: readonly SectionId[], note: string][] = [
  [['general', 'outputFx'], '勾选的设置将更新本机对应配置。'],
  [['loudness'], '响度只应用于导入的曲目。'],
  [['schedule'], '定时计划追加到现有计划。'],
]

/** What ticking does to this computer. */
function noteFor(sections: readonly SettingsSection[]): string {
  return NOTES.filter(([concerned]) => sections.some(({ id }) => concerned.includes(id)))
    .map(([, note]) => t(note))
    .join(' ')
}
