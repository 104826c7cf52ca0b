import { Icon } from '../../controls/icon'
import { ATTRIBUTE } from '../../marks'
import { t } from '../../text/i18n'

export interface AddTileProps {
  hasShow: boolean
  showLocked: boolean
  /** Nothing is there yet: everything begins here. */
  first?: boolean
  onImport?: (() => void) | undefined
}

interface PlacedTileProps extends AddTileProps {
  slot: number
  target: boolean
}

/** Keeps the keys with the show: only the click counts. */
const keepFocus = { onMouseDown: (event: React.MouseEvent) => event.preventDefault() }

/** Stands in the first free row of the board. */
export function AddTile({ slot, target, hasShow, showLocked, first, onImport }: PlacedTileProps) {
  const classes = ['add-slot', first && 'first', target && 'drop-target']
  return (
    <button
      type="button"
      className={classes.filter(Boolean).join(' ')}
      {...{ [ATTRIBUTE.emptySlot]: slot }}
      {...keepFocus}
      disabled={!hasShow || showLocked || !onImport}
      onClick={onImport}
    >
      <Icon name="plus" />
      <strong>{t(showLocked ? '演出锁已开启' : '添加音乐')}</strong>
      <span>{t(hasShow ? '点击或拖入文件' : '请先创建演出项目')}</span>
    </button>
  )
}

/** The same below the rows of the list. */
export function AddRow({ target, hasShow, showLocked, onImport }: Omit<PlacedTileProps, 'slot'>) {
  return (
    <button
      type="button"
      className={target ? 'add-row drop-target' : 'add-row'}
      {...keepFocus}
      disabled={!hasShow || showLocked || !onImport}
      onClick={onImport}
    >
      {showLocked ? t('演出锁已开启') : t('＋ 添加音乐')}
    </button>
  )
}
