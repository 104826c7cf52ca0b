import { Icon } from '../../controls/icon'
import { ATTRIBUTE } from '../../marks'
import { t } from '../../text/i18n'

export interface AddTileProps {
  hasShow: boolean
  showLocked: boolean
  /** By the computer that this one follows. */
  led?: boolean
  /** Nothing is there yet: everything begins here. */
  first?: boolean
  onImport?: (() => void) | undefined
}

interface PlacedTileProps extends AddTileProps {
  slot: number
  target: boolean
}

const lockWords = (led = false) => (led ? '由同步主机控制' : '演出锁已开启')
const wayIn = (led = false) => (led ? '退出跟随后可添加音乐' : '解锁后可添加音乐')

/** Keeps the keys with the show: only the click counts. */
const keepFocus = { onMouseDown: (event: React.MouseEvent) => event.preventDefault() }

/** Stands in the first free row of the board. */
export function AddTile({ slot, target, hasShow, showLocked, led, first, onImport }: PlacedTileProps) {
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
      <strong>{t(showLocked ? lockWords(led) : '添加音乐')}</strong>
      <span>{t(!hasShow ? '请先创建演出项目' : showLocked ? wayIn(led) : '点击或拖入文件')}</span>
    </button>
  )
}

/** The same below the rows of the list. */
export function AddRow({ target, hasShow, showLocked, led, onImport }: Omit<PlacedTileProps, 'slot'>) {
  return (
    <button
      type="button"
      className={target ? 'add-row drop-target' : 'add-row'}
      {...keepFocus}
      disabled={!hasShow || showLocked || !onImport}
      onClick={onImport}
    >
      {showLocked ? t(lockWords(led)) : t('＋ 添加音乐')}
    </button>
  )
}
