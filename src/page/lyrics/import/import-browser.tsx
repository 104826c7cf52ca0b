/*
 * Draws the dialog in which folders are walked and lyrics files ticked for import. One
 * subscription to the picker's state sits at the top, and the parts below get that snapshot
 * together with the picker. They hold no state of their own: a press calls a picker method, the
 * picker sets a new state, and the dialog is drawn again from it.
 */
import { memo } from 'react'
import type { LyricsItem } from '#shared/lyrics/import'
import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { TextField } from '../../controls/field'
import { Icon } from '../../controls/icon'
import { Dialog } from '../../controls/surfaces/dialog'
import { MARK, marked } from '../../marks'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import type { ImportPicker, PickerState } from './picker'
import '../../controls/place.css'
import './import-browser.css'

interface ImportBrowserProps {
  /**
   * Its methods are handed over bare, as close is to the cancel button, so they must work without
   * "this".
   */
  picker: ImportPicker
  /** Importing is forbidden now; closing is not. */
  disabled: boolean
}

/** Folders and lyrics files to tick. */
export function ImportBrowser({ picker, disabled }: ImportBrowserProps) {
  const state = useObservable(picker.state)
  const { selected, busy, error } = state
  // The cancel button leaves this flag out, so a slow read can still be given up; the picker then
  // drops its answer.
  const off = disabled || busy
  return (
    <Dialog
      {...marked(MARK.lyricsModal, MARK.keyExempt)}
      className="lyrics-browser"
      aria-busy={busy}
      eyebrow="LRC LIBRARY"
      title={t('导入歌词')}
      firstFocus={(box) => box}
      stays={busy}
      onClose={picker.close}
    >
      <p className="note">{t('选择 LRC 文件或文件夹，文件夹内的歌词会一并读取。')}</p>
      <div className="lyrics-browser-body">
        <Locations picker={picker} state={state} off={off} />
        <div>
          <LocationBar picker={picker} state={state} off={off} />
          <Listing picker={picker} state={state} off={off} />
        </div>
      </div>
      {error && (
        <p className="failure" role="alert">
          {t(error)}
        </p>
      )}
      <footer>
        <p className="soft">{busy ? t('正在读取，请稍候…') : t('已选 {0} 项', [selected.length])}</p>
        <Button onClick={picker.close}>{t('取消')}</Button>
        <Button
          look="primary"
          busy={busy}
          disabled={off || selected.length === 0}
          onClick={() => void picker.confirm()}
        >
          {t('确认导入')}
        </Button>
      </footer>
    </Dialog>
  )
}

interface PartProps {
  picker: ImportPicker
  state: PickerState
  /** Nothing can be pressed now. */
  off: boolean
}

/**
 * The place whose path equals the shown folder's is marked as current; for the others, undefined
 * leaves the attribute out instead of writing false.
 */
function Locations({ picker, state: { locations, directory }, off }: PartProps) {
  return (
    <fieldset className="lyrics-locations" aria-label={t('常用位置')} disabled={off}>
      {locations.map(({ name, path }) => (
        <button
          key={path}
          type="button"
          className="place"
          aria-current={path === directory?.path || undefined}
          onClick={() => void picker.navigate(path)}
        >
          <Icon name="folder" />
          <span className="cut">{name}</span>
        </button>
      ))}
    </fieldset>
  )
}

function LocationBar({ picker, state: { location, directory }, off }: PartProps) {
  const parent = directory?.parent
  return (
    <form
      className="row"
      onSubmit={(event) => {
        event.preventDefault()
        // Takes the text as typed. A folder that opens puts its own path in the field, while a
        // plain refusal leaves the text there to be corrected.
        void picker.navigate(location)
      }}
    >
      <Button
        icon="parent"
        label={t('上一级')}
        disabled={off || !parent}
        onClick={() => parent && void picker.navigate(parent)}
      />
      <TextField
        aria-label={t('文件夹位置')}
        spellCheck={false}
        disabled={off}
        value={location}
        onChange={picker.setLocation}
      />
      <Button type="submit" disabled={off}>
        {t('前往')}
      </Button>
    </form>
  )
}

/**
 * The list is keyed by the folder's path, so entering another folder builds a new element, whose
 * scrolling starts at the top.
 */
function Listing({ picker, state: { directory, selected }, off }: PartProps) {
  if (!directory) return null
  const { path, items, truncated } = directory
  // A set makes each row's check one lookup: 2000 rows with 500 ticks could otherwise need up to a
  // million comparisons.
  const chosen = new Set(selected)
  // The folder counts as chosen by its own path, not by its rows. Choosing it drops their ticks:
  // two files ticked in /m become the single entry /m.
  const whole = chosen.has(path)
  return (
    <>
      <div className="row">
        <span className="soft">{t('名称')}</span>
        <Button dense pressed={whole} disabled={off} onClick={picker.toggleFolder}>
          {whole ? t('已选当前文件夹') : t('选择当前文件夹')}
        </Button>
      </div>
      <fieldset key={path} className="lyrics-list" aria-label={t('歌词文件与文件夹')} disabled={off}>
        {items.map((item) => (
          <Item key={item.path} item={item} picker={picker} chosen={chosen.has(item.path)} />
        ))}
        {items.length === 0 && <p className="soft">{t('此位置没有 LRC 文件或子文件夹')}</p>}
      </fieldset>
      {truncated && (
        <p className="note">
          {t('此文件夹内容较多，仅显示部分项目；可输入具体位置，或选择当前文件夹导入。')}
        </p>
      )}
    </>
  )
}

interface ItemProps {
  item: LyricsItem
  picker: ImportPicker
  /**
   * A plain flag, since the set is new at each drawing and would defeat the memo; this way ticking
   * one row of 2000 redraws that row alone.
   */
  chosen: boolean
}

/** A folder can hold thousands of them, so each is drawn again only when it is ticked. */
const Item = memo(function Item({ item: { name, path, kind }, picker, chosen }: ItemProps) {
  const isFolder = kind === 'directory'
  // Undefined for a file, which takes away both the double click and the button at the end of the
  // row.
  const open = isFolder ? () => void picker.navigate(path) : undefined
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button at its end does the same
    <div className={chosen ? 'lyrics-item chosen' : 'lyrics-item'} onDoubleClick={open}>
      <CheckBox
        aria-label={t('选择 {0}', [name])}
        title={name}
        checked={chosen}
        onChange={() => picker.toggle(path)}
      >
        <Icon name={isFolder ? 'folder' : 'text-file'} />
        <span className="cut">{name}</span>
        <small>{isFolder ? t('文件夹') : 'LRC'}</small>
      </CheckBox>
      {open && (
        <Button
          look="quiet"
          dense
          icon="right"
          aria-label={t('打开文件夹 {0}', [name])}
          title={t('打开文件夹')}
          onClick={open}
        />
      )}
    </div>
  )
})
