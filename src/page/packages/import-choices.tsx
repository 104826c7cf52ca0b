/*
 * Shows which package is open and lets the operator import all of its shows or a single one. The
 * choice lives twice: here as one index or null, which drives the radios and the select, and in
 * the parent as a list of indices, from which it passes back `shows`. Both are set together on
 * every choice, and the totals and the list at the bottom are drawn from `shows`.
 */
import { useState } from 'react'
import type { ShowSummary } from '#shared/packages/records'
import { Badge } from '../controls/badge'
import { Button } from '../controls/button'
import { Radio } from '../controls/choice'
import { Select } from '../controls/field'
import { defaultName, t } from '../text/i18n'
import { countTracks } from './choices'
import type { ShowPackagePreview } from './state'
import './package-list.css'
import './import-choices.css'

interface PackageContentProps {
  disabled: boolean
  preview: ShowPackagePreview
  /** Those that are chosen. */
  shows: readonly ShowSummary[]
  onPickFile: () => void
  /**
   * Gets the `index` values of the shows to import, even when all are meant.
   */
  onChoose: (indices: readonly number[]) => void
}

/** The file, and which of its shows to import. */
export function PackageContent({ disabled, preview, shows, onPickFile, onChoose }: PackageContentProps) {
  const { projects, fileName } = preview
  // Null stands for all shows. The start value is read from `shows` once, on mounting, so a dialog
  // that returns with one of three shows chosen comes up with that one selected. When `shows` is
  // the shorter list it must not be empty.
  const [single, setSingle] = useState(() => (shows.length < projects.length ? shows[0]!.index : null))
  // Null is spelled out for the parent: with shows 0, 1 and 2, null reports [0, 1, 2] and 1
  // reports [1].
  const choose = (index: number | null) => {
    setSingle(index)
    onChoose(index === null ? projects.map((project) => project.index) : [index])
  }
  // A package with a single show gets no radios, and the choice stays null. The `key` of the
  // details changes between all and one, so React mounts them anew and `open` applies again,
  // whatever the operator had unfolded; going from one single show to another keeps them as they
  // are.
  return (
    <>
      <div className="package-file">
        <Badge>.ombrix</Badge>
        <div>
          <strong className="cut" title={fileName}>
            {fileName || t('演出包')}
          </strong>
          <small>{t('{0} 个演出 · {1} 首音乐', [projects.length, countTracks(projects)])}</small>
        </div>
        <Button dense disabled={disabled} onClick={onPickFile}>
          {t('更换文件')}
        </Button>
      </div>
      <section className="package-part">
        <header>
          <h2>
            <i>01</i>
            {t('演出内容')}
          </h2>
          <span className="soft">{t('音乐 · 分类 · 卡片编排')}</span>
        </header>
        {projects.length > 1 && (
          <fieldset className="import-scope" disabled={disabled}>
            <Radio name="import-scope" checked={single === null} onChoose={() => choose(null)}>
              {t('全部演出')}
            </Radio>
            <Radio name="import-scope" checked={single !== null} onChoose={() => choose(projects[0]!.index)}>
              {t('选择一个演出')}
            </Radio>
            {single !== null && (
              <Select
                aria-label={t('选择演出')}
                value={single}
                onChange={(event) => choose(Number(event.target.value))}
              >
                {projects.map(({ index, name }) => (
                  <option key={index} value={index}>
                    {defaultName(name)}
                  </option>
                ))}
              </Select>
            )}
          </fieldset>
        )}
        <details className="package-shows" key={single === null ? 'all' : 'one'} open={shows.length === 1}>
          <summary>
            {t('查看 {0} 个演出的内容', [shows.length])}
            <small>{t('{0} 首音乐', [countTracks(shows)])}</small>
          </summary>
          <ul className="package-list shows">
            {shows.map(({ index, name, trackCount }) => (
              <li key={index}>
                <span className="cut" title={defaultName(name)}>
                  {defaultName(name)}
                </span>
                <small>{t('{0} 首', [trackCount])}</small>
              </li>
            ))}
          </ul>
        </details>
      </section>
    </>
  )
}
