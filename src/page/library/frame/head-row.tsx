import type { CSSProperties } from 'react'
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import { Button, type ButtonProps } from '../../controls/button'
import '../../controls/button-groups.css'
import { Select } from '../../controls/field'
import { CLASS } from '../../marks'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import type { LibraryProps } from '../props'
import { SearchField } from './search-field'
import './toolbar.css'
import { useFittingLabels } from './use-fitting-labels'

const LIST_SIZES: readonly { value: UiPreferences['libraryListSize']; label: string }[] = [
  { value: 'compact', label: '窄行' },
  { value: 'standard', label: '中等' },
  { value: 'comfortable', label: '宽行' },
  { value: 'expanded', label: '增宽' },
]

interface ToolProps extends ButtonProps {
  /** The accessible name; the words in full by default. */
  label?: string
  full: string
  compact: string
}

/** A button of the head row, whose words shorten with the room that is left. */
function Tool({ label, full, compact, ...rest }: ToolProps) {
  return (
    <Button look="quiet" dense {...rest} label={label ?? full} title={rest.title ?? label ?? full}>
      <span className="full">{full}</span>
      <span className="compact">{compact}</span>
    </Button>
  )
}

interface HeadRowProps extends LibraryProps {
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
  const { onSequentialPlay, onCompactSlots, onCopySelection, onDuplicateSelection, onPaste } = props
  const selected = new Set(selectedIds)
  const allSelected = visible.length > 0 && visible.every(({ id }) => selected.has(id))
  const canCopy = props.canCopy && !showLocked
  const isList = libraryView === 'list'
  // Copy, duplicate, paste, select and sequence, and those that the view has besides.
  const tools = [playedTrackStyle, props.useFixedSlots && !isList, flexibleLayout && importBarHidden]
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
      <span className="tools" style={{ '--tools': 5 + tools.filter(Boolean).length } as CSSProperties}>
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
