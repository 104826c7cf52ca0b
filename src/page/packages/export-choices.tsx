/*
 * Draws the three parts of the export dialog: the form of the export, the shows to take, and the
 * name and content of a music folder. The components are controlled: they keep no choice of their
 * own, but draw what the parent passes and report each change through a callback. A selection is a
 * set of show indices, and each change hands over a new set instead of altering the one received.
 */
import { useId } from 'react'
import type { ShowSummary } from '#shared/packages/records'
import { Button } from '../controls/button'
import { CheckBox, Radio } from '../controls/choice'
import { TextField } from '../controls/field'
import { defaultName, t } from '../text/i18n'
import { countTracks, MAX_FOLDER_NAME } from './choices'
import './package-list.css'
import './export-choices.css'

interface ExportKindProps {
  disabled: boolean
  isFolder: boolean
  onChoose: (isFolder: boolean) => void
}

/** A package for another player, or the music alone. */
export function ExportKind({ disabled, isFolder, onChoose }: ExportKindProps) {
  // A disabled fieldset turns off the form controls inside it, so the radios don't get the flag
  // one by one.
  return (
    <fieldset className="export-kind" disabled={disabled}>
      <legend>{t('导出形式')}</legend>
      <Radio name="export-kind" checked={!isFolder} onChoose={() => onChoose(false)}>
        <strong>
          {t('演出包')} <small>.ombrix</small>
        </strong>
        <small>{t('完整保存音乐、编排与设置')}</small>
      </Radio>
      <Radio name="export-kind" checked={isFolder} onChoose={() => onChoose(true)}>
        <strong>{t('音乐文件夹')}</strong>
        <small>{t('按原文件名导出音乐')}</small>
      </Radio>
    </fieldset>
  )
}

interface ShowChoiceProps {
  disabled: boolean
  projects: readonly ShowSummary[]
  /**
   * Holds the `index` of each chosen show, not the show itself or its place on the screen.
   */
  chosen: ReadonlySet<number>
  onChoose: (chosen: ReadonlySet<number>) => void
}

/**
 * The count and both buttons compare `chosen.size` with the number of shows, which is right only
 * while `chosen` holds nothing but indices from `projects`.
 */
export function ShowChoice({ disabled, projects, chosen, onChoose }: ShowChoiceProps) {
  const all = projects.map(({ index }) => index)
  // Goes through all shows and keeps those that are chosen, with the new state for the one that
  // was clicked. With shows 0, 1 and 2 and {2} chosen, switching 0 on gives {0, 2}: the order is
  // that of the list, not of the clicks, and an index that isn't listed drops out.
  const toggle = (index: number, on: boolean) =>
    onChoose(new Set(all.filter((one) => (one === index ? on : chosen.has(one)))))
  return (
    <section className="package-part">
      <header>
        <h2>{t('选择演出')}</h2>
        <span className="soft" role="status">
          {t('已选 {0} / {1}', [chosen.size, all.length])}
        </span>
        <Button
          look="quiet"
          dense
          disabled={disabled || chosen.size === all.length}
          onClick={() => onChoose(new Set(all))}
        >
          {t('全选')}
        </Button>
        <Button
          look="quiet"
          dense
          disabled={disabled || chosen.size === 0}
          onClick={() => onChoose(new Set())}
        >
          {t('清空')}
        </Button>
      </header>
      <fieldset className="package-list shows" disabled={disabled} aria-label={t('选择要导出的演出')}>
        {projects.map(({ index, name, trackCount }) => (
          <CheckBox key={index} checked={chosen.has(index)} onChange={(on) => toggle(index, on)}>
            <span className="cut" title={defaultName(name)}>
              {defaultName(name)}
            </span>
            <small>{t('{0} 首', [trackCount])}</small>
          </CheckBox>
        ))}
      </fieldset>
      {chosen.size === 0 && <p role="status">{t('请至少选择一个演出。')}</p>}
    </section>
  )
}

interface FolderContentProps {
  disabled: boolean
  /**
   * The shows that are chosen already, since the totals below are taken from this list: two shows
   * with 3 and 5 tracks read as 2 shows and 8 pieces.
   */
  shows: readonly ShowSummary[]
  name: string
  onName: (name: string) => void
}

/** What a music folder is called, and what will lie in it. */
export function FolderContent({ disabled, shows, name, onName }: FolderContentProps) {
  // Ties the heading to the text field as its label; the id from React stays unique on the page.
  const id = useId()
  // `maxLength` limits what is typed, not a name set by the parent, so a proposed name has to be
  // cut to the same limit beforehand.
  return (
    <section className="package-part">
      <h2 id={id}>{t('文件夹名称')}</h2>
      <TextField
        aria-labelledby={id}
        value={name}
        onChange={onName}
        disabled={disabled}
        maxLength={MAX_FOLDER_NAME}
        autoComplete="off"
        spellCheck={false}
      />
      <small>{t('点击下方按钮选择保存位置，将在该位置新建此文件夹。')}</small>
      <header>
        <h2>{t('所选演出的音乐')}</h2>
        <span className="soft">{t('{0} 个演出 · {1} 首音乐', [shows.length, countTracks(shows)])}</span>
      </header>
      <dl className="folder-content">
        <dt>{t('原始音频')}</dt>
        <dd>{t('按分类建立子文件夹，音乐保留原文件名。')}</dd>
        <dt>{t('当前使用的变调副本')}</dt>
        <dd>{t('与原曲一起保存在对应分类中，名称标明升降半音。')}</dd>
      </dl>
      <small>
        {t('同名分类与文件自动区分。仅导出音乐，不包含演出编排与设置。')} {t('已还原且未使用的副本不导出。')}
      </small>
    </section>
  )
}
