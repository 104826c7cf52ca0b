/*
 * Draws the building blocks of a list of places: a section heading with an optional add button, a
 * badge for failures, and a row that can be chosen, dragged, renamed or removed. None of them
 * keeps state; what a row can do follows from the optional props it gets, and drag behaviour comes
 * in ready-made as a PlaceDrop.
 */
import type { ReactNode } from 'react'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import '../../controls/place.css'
import { t } from '../../text/i18n'

interface HeadingProps {
  label: string
  add: string
  locked: boolean
  /**
   * Undefined leaves the add button out, whereas locked only disables it.
   */
  onAdd: ((kind: 'create') => void) | undefined
}

export function Heading({ label, add, locked, onAdd }: HeadingProps) {
  return (
    <div className="section-heading">
      <h2>{label}</h2>
      {onAdd && (
        <Button
          look="quiet"
          dense
          icon="plus"
          label={add}
          disabled={locked}
          onClick={() => onAdd('create')}
        />
      )}
    </div>
  )
}

/**
 * Zero draws nothing, so callers can pass the count without testing it.
 */
export function Failed({ count }: { count: number }) {
  return count > 0 ? <span className="badge danger">! {count}</span> : null
}

export interface PlaceDrop {
  /**
   * A class name for the row while something is dragged over it.
   */
  hint: string | undefined
  row: Pick<React.ComponentProps<'div'>, 'onDragEnter' | 'onDragOver' | 'onDragLeave' | 'onDrop'>
  /**
   * Without it the row has no handle and can't be dragged, though it may still take drops.
   */
  grip?: Pick<React.ComponentProps<'span'>, 'onDragStart' | 'onDragEnd'> | undefined
}

interface PlaceProps {
  /** As stored. */
  name: string
  title?: string
  tall?: boolean
  current: boolean
  sounding?: boolean
  drop?: PlaceDrop
  /**
   * Undefined removes both action buttons and the "editable" class.
   */
  dialogs?: { rename: () => void; remove: () => void } | undefined
  onChoose: () => void
  children: ReactNode
}

export function Place({
  name,
  title,
  tall,
  current,
  sounding,
  drop,
  dialogs,
  onChoose,
  children,
}: PlaceProps) {
  const classes = ['place', tall && 'tall', sounding && 'sounding', dialogs && 'editable']
  return (
    <div className={['place-row', drop?.hint].filter(Boolean).join(' ')} {...drop?.row}>
      <button
        type="button"
        className={classes.filter(Boolean).join(' ')}
        title={title}
        aria-current={current}
        onClick={onChoose}
      >
        {children}
      </button>
      {drop?.grip && (
        <span
          role="img"
          className="grip"
          draggable
          title={t('拖动调整顺序')}
          aria-label={t('拖动调整{0}的位置', [name])}
          {...drop.grip}
        >
          <Icon name="grip" />
        </span>
      )}
      {dialogs && (
        <span className="place-actions">
          <Button look="quiet" dense icon="edit" label={t('重命名{0}', [name])} onClick={dialogs.rename} />
          <Button look="quiet" dense icon="close" label={t('删除{0}', [name])} onClick={dialogs.remove} />
        </span>
      )}
    </div>
  )
}
