/*
 * Draws the two rows of controls for the library: a bar for the place on view and for adding
 * music, and a head row for the selection, the view, the search and actions on the list. Both read
 * the layout from the preference store and write changes straight back to it, while anything that
 * touches the music goes through callbacks in the props. Hiding the bar and bringing it back is
 * one preference: ImportBar sets importBarHidden, and HeadRow offers the button that clears it.
 * The only local state is the draft of the search field.
 */
import { type Ref, useEffect, useState } from 'react'
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { SortMode } from '#shared/show/records'
import { Button, type ButtonProps } from '../../controls/button'
import '../../controls/button-groups.css'
import { Select } from '../../controls/field'
import { Icon } from '../../controls/icon'
import { MenuSelect } from '../../controls/menu-select'
import { CLASS, MARK, marked } from '../../marks'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { defaultName, t } from '../../text/i18n'
import type { LibraryProps } from '../props'
import './toolbar.css'
import { useFittingLabels } from './use-fitting-labels'

/**
 * The value goes to onSortMode unchanged; the label is for display only. The order here is the
 * order handed to the menu.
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
 * The const assertion keeps the type at these six numbers instead of widening it to number.
 */
const GRID_DIMENSIONS = [3, 4, 5, 6, 7, 8] as const
/**
 * Built once on load, so both grid menus get the same array on each render.
 */
const GRID_SIZE_OPTIONS = GRID_DIMENSIONS.map((value) => ({ value, label: String(value) }))

/**
 * The labels are stored untranslated and pass through t while the options are drawn, so the text
 * isn't fixed when the module loads.
 */
const LIST_SIZES: readonly { value: UiPreferences['libraryListSize']; label: string }[] = [
  { value: 'compact', label: '窄行' },
  { value: 'standard', label: '中等' },
  { value: 'comfortable', label: '宽行' },
  { value: 'expanded', label: '增宽' },
]

/** Keeps the keys with the show: only the click counts. */
const keepFocus = { onMouseDown: (event: React.MouseEvent) => event.preventDefault() }

/**
 * Extends the library's props with what ties the arrow button to its menu; the menu itself isn't
 * drawn by the bar.
 */
interface ImportBarProps extends LibraryProps {
  addMenuOpen: boolean
  /** The button of the add menu; the menu opens under it. */
  addMenuButton: Ref<HTMLButtonElement>
  onAddMenu: () => void
}

/** Which show and category are on view, how they are laid out, and the way in for new music. */
export function ImportBar(props: ImportBarProps) {
  const { activeProject, showLocked, columns, gridRows, sortMode, onSortMode, onImport, onSongReceive } =
    props
  // libraryView decides whether the two grid menus appear, and flexibleLayout whether the bar can
  // be hidden.
  const { libraryView, flexibleLayout } = useUiPreferences()
  // Missing counts are taken as 0. A count alone isn't enough for a button: its handler must be
  // there too, or there would be nothing to click for.
  const { abnormalCount = 0, inboxCount = 0, onDeleteAbnormal } = props
  // Governs adding to the open show. Receiving songs doesn't depend on it, which is why the arrow
  // button is disabled only when this is false and onSongReceive is missing as well.
  const editable = activeProject !== undefined && !showLocked
  // Any one of the three handlers is enough for the arrow button. If onImport is missing too, the
  // whole group disappears.
  const canAdd = props.onAddNote || props.onAddProgram || onSongReceive
  return (
    <div className={CLASS.libraryTopbar}>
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
            <Button dense icon="plus" disabled={!editable} {...keepFocus} onClick={onImport}>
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

interface ToolProps extends ButtonProps {
  /** The accessible name; the words in full by default. */
  label?: string
  /**
   * Both wordings are always rendered, in spans of their own; which of them shows is left to the
   * styles, so switching needs no new render.
   */
  full: string
  compact: string
}

/** A button of the head row, whose words shorten with the room that is left. */
function Tool({ label, full, compact, ...rest }: ToolProps) {
  // The rest comes before label and title, so that a missing value can't undo their fallbacks: the
  // title falls back to the label and then to the full words. look and dense come before the rest
  // and can be overridden by a caller.
  return (
    <Button look="quiet" dense {...rest} label={label ?? full} title={rest.title ?? label ?? full}>
      <span className="full">{full}</span>
      <span className="compact">{compact}</span>
    </Button>
  )
}

interface HeadRowProps extends LibraryProps {
  /**
   * Offers the button that tidies empty slots, though only in the grid and when onCompactSlots is
   * passed.
   */
  useFixedSlots: boolean
}

/** What is selected, the view, the search, and what can be done to the whole list. */
export function HeadRow(props: HeadRowProps) {
  const {
    activeProject,
    visible,
    selectedIds,
    showLocked,
    sequentialPlay,
    sequentialScopeName: scope,
  } = props
  const { libraryView, libraryListSize, playedTrackStyle, importBarHidden, flexibleLayout } =
    useUiPreferences()
  // Taken out as constants so that the check before a button still holds for TypeScript inside its
  // click handler, as with onSequentialPlay.
  const { onSequentialPlay, onCompactSlots, onCopySelection, onDuplicateSelection, onPaste } = props
  // A set keeps the check below from searching the whole selection again for each visible track.
  const selected = new Set(selectedIds)
  // The length test is needed because every() is true for an empty list. Tracks outside the
  // visible list don't matter: with a and b visible and a, b and c selected, this is true and the
  // button passes an empty selection. Otherwise it passes the visible ids alone.
  const allSelected = visible.length > 0 && visible.every(({ id }) => selected.has(id))
  // A locked show hides copying and duplicating altogether, whereas tidying the slots is merely
  // disabled.
  const canCopy = props.canCopy && !showLocked
  // Anything but 'list' is treated as the grid, so one of the two view buttons is always pressed.
  const isList = libraryView === 'list'
  // This row has no .library-place, so the hook takes the shorter series of label steps. It also
  // watches the first .soft element, here the selection count, for a change of size.
  const row = useFittingLabels()
  return (
    <div ref={row} className={CLASS.libraryHead}>
      <strong>{t('音乐列表')}</strong>
      <span className="soft">{t('已选 {0} 首', [selectedIds.length])}</span>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would break the bar's line */}
      <span className="segments" role="group" aria-label={t('曲库视图')}>
        <Button
          icon="grid"
          label={t('卡片阵列')}
          pressed={!isList}
          onClick={() => setUiPreferences({ libraryView: 'grid' })}
        />
        <Button
          icon="list"
          label={t('横条列表')}
          pressed={isList}
          onClick={() => setUiPreferences({ libraryView: 'list' })}
        />
      </span>
      {isList && (
        <Select
          aria-label={t('列表行高')}
          value={libraryListSize}
          onChange={(event) => {
            // The event carries a plain string. Looking it up in LIST_SIZES gives back the narrow
            // type without a cast, and a value that isn't in the list changes nothing.
            const size = LIST_SIZES.find(({ value }) => value === event.target.value)
            if (size) setUiPreferences({ libraryListSize: size.value })
          }}
        >
          {LIST_SIZES.map(({ value, label }) => (
            <option key={value} value={value}>
              {t(label)}
            </option>
          ))}
        </Select>
      )}
      <SearchField value={props.search} onChange={props.onSearch} />
      <span className="tools">
        {playedTrackStyle && (
          <Tool
            icon="reset"
            full={t('重置已播放')}
            compact={t('重置')}
            title={t('重置当前演出的已播放标记')}
            disabled={!activeProject?.tracks.some((track) => track.hasPlayed)}
            onClick={props.onResetPlayed}
          />
        )}
        {onSequentialPlay && (
          <Tool
            icon="sequence"
            label={t('顺序播放当前列表')}
            full={sequentialPlay && scope ? t('顺序 · {0}', [scope]) : t('顺序播放')}
            compact={t('顺序')}
            title={
              scope
                ? t('顺序播放范围：{0}', [scope])
                : t('按列表从左到右循环播放，最后一首结束后回到第一首可播放音乐')
            }
            pressed={sequentialPlay}
            className={sequentialPlay && props.sequentialPartial ? 'partial' : undefined}
            onClick={() => onSequentialPlay(!sequentialPlay)}
          />
        )}
        {props.useFixedSlots && !isList && onCompactSlots && (
          <Tool
            icon="compact"
            full={t('整理空位')}
            compact={t('整理')}
            disabled={showLocked}
            onClick={onCompactSlots}
          />
        )}
        {canCopy && onCopySelection && (
          <Tool
            icon="copy"
            full={t(props.copyingCategory ? '复制分类' : '复制')}
            compact={t('复制')}
            title={t(props.copyingCategory ? '复制分类及其中的音乐' : '复制所选音乐（Ctrl/Command+C）')}
            onClick={onCopySelection}
          />
        )}
        {canCopy && onDuplicateSelection && (
          <Tool
            icon="duplicate"
            full={t('创建副本')}
            compact={t('副本')}
            title={t('创建副本（Ctrl/Command+D）')}
            onClick={onDuplicateSelection}
          />
        )}
        {props.canPaste && !showLocked && onPaste && (
          <Tool
            icon="paste"
            full={t('粘贴')}
            compact={t('粘贴')}
            title={t('粘贴（Ctrl/Command+V）')}
            onClick={onPaste}
          />
        )}
        {visible.length > 0 && (
          <Tool
            icon="select-all"
            full={t(allSelected ? '取消全选' : '全选可见音乐')}
            compact={t(allSelected ? '取消全选' : '全选')}
            onClick={() => props.onSelectMany(allSelected ? [] : visible.map(({ id }) => id))}
          />
        )}
        {flexibleLayout && importBarHidden && (
          <Tool
            icon="bar"
            full={t('显示导入栏')}
            compact={t('导入栏')}
            onClick={() => setUiPreferences({ importBarHidden: false })}
          />
        )}
      </span>
    </div>
  )
}

/**
 * A text field with a draft of its own, since the new search comes back a frame later. Chromium empties a field of
 * type "search" on Escape, so that leaving it would lose the search.
 */
function SearchField({ value, onChange }: { value: string; onChange: (text: string) => void }) {
  // The argument counts only for the first render; later values arrive through the effect below.
  const [draft, setDraft] = useState(value)
  // Brings in a search that was changed from outside, for example when the parent clears it. It
  // runs only when value changes, so a render for another reason leaves the typed text alone.
  useEffect(() => setDraft(value), [value])
  return (
    <label className="search">
      <Icon name="search" />
      {/* biome-ignore lint/a11y/useSemanticElements: see above */}
      <input
        type="text"
        role="searchbox"
        className="field"
        {...marked(MARK.keyExempt)}
        aria-label={t('搜索音乐')}
        placeholder={t('搜索曲目…')}
        value={draft}
        onChange={(event) => {
          // The input is controlled, so without this React would put the old text back until the
          // parent's value returns.
          setDraft(event.target.value)
          // Reports each change at once, with no delay, and takes the text from the event because
          // draft still holds the previous one here.
          onChange(event.target.value)
        }}
      />
    </label>
  )
}
