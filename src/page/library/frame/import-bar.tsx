/*
 * Renders a one-line bar with the show and category on view, the grid dimensions, the sort order,
 * the cleanup and inbox buttons, and the buttons that bring in music. The bar keeps no state of
 * its own: values and handlers arrive as props, while the view mode and the flexible layout come
 * from the preference store. Optional groups depend on a handler being passed or a count being
 * above zero, so the parent decides what is offered by what it hands in. After a render the row is
 * measured and its labels are shortened until it fits.
 */
import type { Ref } from 'react'
import type { SortMode } from '#shared/show/records'
import { Button } from '../../controls/button'
import '../../controls/button-groups.css'
import { Icon } from '../../controls/icon'
import { MenuSelect } from '../../controls/menu-select'
import { CLASS } from '../../marks'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { defaultName, t } from '../../text/i18n'
import type { LibraryProps } from '../props'
import './toolbar.css'
import { useFittingLabels } from './use-fitting-labels'

/**
 * The annotation rejects a value that SortMode doesn't have, but it won't tell when a mode is
 * missing from this list.
 */
const SORT_OPTIONS: readonly { value: SortMode; label: string }[] = [
  { value: 'manual', label: '手动顺序' },
  { value: 'name-asc', label: '文件名 A–Z' },
  { value: 'name-desc', label: '文件名 Z–A' },
  { value: 'import-desc', label: '最新导入' },
  { value: 'import-asc', label: '最早导入' },
  { value: 'duration-asc', label: '时长从短到长' },
  { value: 'duration-desc', label: '时长从长到短' },
]

/**
 * Columns and rows share these choices, so a grid runs from 3 × 3 = 9 cells up to 8 × 8 = 64.
 */
const GRID_DIMENSIONS = [3, 4, 5, 6, 7, 8] as const
/**
 * The value stays a number and only the label is text: 3 becomes { value: 3, label: '3' }.
 */
const GRID_SIZE_OPTIONS = GRID_DIMENSIONS.map((value) => ({ value, label: String(value) }))

/** Keeps the keys with the show: only the click counts. */
const keepFocus = { onMouseDown: (event: React.MouseEvent) => event.preventDefault() }

interface ImportBarProps extends LibraryProps {
  /**
   * Owned by the parent; the bar only passes it on as aria-expanded.
   */
  addMenuOpen: boolean
  /** The button of the add menu; the menu opens under it. */
  addMenuButton: Ref<HTMLButtonElement>
  /**
   * Runs on a click whether the menu is open or closed, so the owner has to tell opening from
   * closing.
   */
  onAddMenu: () => void
}

/** Which show and category are on view, how they are laid out, and the way in for new music. */
export function ImportBar(props: ImportBarProps) {
  const { activeProject, showLocked, columns, gridRows, sortMode, onSortMode, onImport, onSongReceive } =
    props
  const { libraryView, flexibleLayout } = useUiPreferences()
  // An omitted count becomes 0 and hides its button. The tests below compare with > 0 because
  // React would print a bare 0.
  const { abnormalCount = 0, inboxCount = 0, onDeleteAbnormal } = props
  // Without an open show, or with a locked one, the import button stays visible but disabled. The
  // arrow button beside it is still enabled when onSongReceive is there.
  const editable = activeProject !== undefined && !showLocked
  // Holds a handler or undefined and is read for its truth alone. Only when import is offered as
  // well do the two buttons get the "split" class.
  const canAdd = props.onAddNote || props.onAddProgram || onSongReceive
  // The hook recognises a wrapped row by its last child, so a group added at the end becomes the
  // one that is measured.
  const row = useFittingLabels()
  return (
    <div ref={row} className={CLASS.libraryTopbar}>
      <div className="library-place">
        <span className="soft cut">{activeProject ? defaultName(activeProject.name) : t('未选择演出')}</span>
        <Icon name="right" className="icon soft" />
        <strong className="cut">{defaultName(props.activeCategoryName)}</strong>
      </div>
      {libraryView === 'grid' && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset would break the bar's line
        <span className="pair figure" role="group" aria-label={t('音乐方块排列大小')}>
          <MenuSelect
            compact
            value={columns}
            options={GRID_SIZE_OPTIONS}
            ariaLabel={t('音乐方块横向数量')}
            onChange={props.onColumns}
          />
          ×
          <MenuSelect
            compact
            value={gridRows}
            options={GRID_SIZE_OPTIONS}
            ariaLabel={t('音乐方块纵向数量')}
            onChange={props.onGridRows}
          />
        </span>
      )}
      {onSortMode && (
        <span className="sort">
          <span className="soft">{t('排序')}</span>
          <MenuSelect
            value={sortMode}
            options={SORT_OPTIONS}
            ariaLabel={t('音乐列表排序')}
            disabled={showLocked}
            onChange={onSortMode}
          />
        </span>
      )}
      {abnormalCount > 0 && onDeleteAbnormal && (
        <Button
          dense
          icon="delete"
          className="clean-up"
          label={t('删除异常素材（{0}）', [abnormalCount])}
          title={t('删除当前演出中已确认异常的素材')}
          disabled={props.cleanupDisabled || showLocked}
          onClick={onDeleteAbnormal}
        >
          <span className="words">{t('删除异常素材（{0}）', [abnormalCount])}</span>
          <span className="count">{abnormalCount}</span>
        </Button>
      )}
      {inboxCount > 0 && onSongReceive && (
        <Button dense onClick={() => onSongReceive(true)}>
          {t('收到 {0} 首', [inboxCount])}
        </Button>
      )}
      {(onImport || canAdd) && (
        <span className={onImport && canAdd ? 'split' : undefined}>
          {onImport && (
            <Button
              dense
              icon="plus"
              label={t('导入')}
              title={t('导入')}
              disabled={!editable}
              {...keepFocus}
              onClick={onImport}
            >
              {t('导入')}
            </Button>
          )}
          {canAdd && (
            <Button
              ref={props.addMenuButton}
              dense
              icon="down"
              label={t('更多添加选项')}
              aria-haspopup="dialog"
              aria-expanded={props.addMenuOpen}
              disabled={!editable && !onSongReceive}
              onClick={props.onAddMenu}
            />
          )}
        </span>
      )}
      {flexibleLayout && (
        <Button
          look="quiet"
          dense
          icon="bar"
          label={t('隐藏导入栏')}
          onClick={() => setUiPreferences({ importBarHidden: true })}
        />
      )}
    </div>
  )
}
