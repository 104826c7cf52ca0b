import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { isAudioTrack, isNoteTrack, type Track } from '#shared/show/records'
import '../../controls/surfaces/surface.css'
import '../../controls/surfaces/menu.css'
import { DEFAULT_MUSIC_CARD_FILL } from '#shared/show/card-fields'
import { MenuItem } from '../../controls/surfaces/menu'
import { useDismiss } from '../../controls/surfaces/use-dismiss'
import { usePlacement } from '../../controls/surfaces/use-placement'
import { ColorPalette, NOTE_BACKGROUND_PRESETS } from '../../editing/colors/color-palette'
import { MARK, marked } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import './card-menu.css'
import type { CellPlacement, LibraryProps } from '../props'

/** The menu of a card and of those selected with it, or the one that adds something. */
export interface OpenMenu {
  readonly x: number
  readonly y: number
  /** Null adds. */
  readonly trackId: string | null
  readonly ids: readonly string[]
  readonly placement?: CellPlacement | undefined
}

interface CardMenuProps {
  library: LibraryProps
  menu: OpenMenu
  /** The button that opens and closes the add menu. */
  opener: RefObject<HTMLElement | null>
  onClose: () => void
}

type Checked = boolean | 'mixed'

/** True for all, false for none, mixed between them. */
function checkOf<Card>(cards: readonly Card[], holds: (card: Card) => boolean): Checked {
  const count = cards.filter(holds).length
  return count === 0 ? false : count === cards.length || 'mixed'
}

const idsOf = (tracks: readonly Track[]) => tracks.map(({ id }) => id)

export function CardMenu({ library, menu, opener, onClose }: CardMenuProps) {
  const surface = useRef<HTMLDivElement>(null)
  usePlacement(surface, menu)
  useDismiss(surface, onClose, opener)
  useCloseOnResize(onClose)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a menu that opens elsewhere begins anew
  useLayoutEffect(() => stops(surface.current)[0]?.focus({ preventScroll: true }), [menu])

  const { showLocked, activeProject, visible } = library
  const cards = visible.filter(({ id }) => menu.ids.includes(id))
  const music = cards.filter(isAudioTrack)
  const notes = cards.filter((track) => track.kind === 'note')
  const isCard = menu.trackId !== null
  const canAdd = !showLocked && activeProject !== undefined
  const { onSongReceive, onSongShare, onAddNote, onAddProgram, onDeleteTracks } = library

  /** The menu goes, the focus returns, and only then does it happen. */
  const close = (run: () => void) => () => {
    onClose()
    queueMicrotask(run)
  }

  return (
    <div
      ref={surface}
      role="dialog"
      tabIndex={-1}
      className="menu floating card-menu"
      {...marked(MARK.keyExempt)}
      aria-label={t(isCard ? '卡片操作' : '更多添加选项')}
      onKeyDown={walk}
      onContextMenu={(event) => event.preventDefault()}
    >
      {notes.length > 0 && (
        <AssistantEntries library={library} notes={notes} close={close} onClose={onClose} />
      )}
      {!isCard && onSongReceive && (
        <MenuItem role="button" icon="import" onClick={close(() => onSongReceive())}>
          {t('扫码收歌')}
        </MenuItem>
      )}
      {music.length > 0 && onSongShare && (
        <MenuItem role="button" icon="export" onClick={close(() => onSongShare(music))}>
          {t('扫码取歌')}
        </MenuItem>
      )}
      {canAdd && onAddNote && (
        <MenuItem
          role="button"
          icon="plus"
          onClick={close(() => onAddNote(menu.trackId ?? undefined, menu.placement))}
        >
          {t(isCard ? '在后方添加提示卡' : '添加提示卡')}
        </MenuItem>
      )}
      {!isCard && canAdd && onAddProgram && (
        <MenuItem role="button" icon="list" onClick={close(() => onAddProgram(undefined, menu.placement))}>
          {t('添加节目单')}
        </MenuItem>
      )}
      {isCard && <ColourSection library={library} ids={menu.ids} cards={cards} />}
      {music.length > 0 && <MusicEntries library={library} music={music} close={close} />}
      {isCard && onDeleteTracks && (
        <>
          <hr />
          <MenuItem
            role="button"
            icon="delete"
            danger
            disabled={showLocked}
            onClick={close(() => onDeleteTracks([...menu.ids]))}
          >
            {t('删除')}
          </MenuItem>
        </>
      )}
    </div>
  )
}

function useCloseOnResize(onClose: () => void): void {
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const listen = () => close()
    window.addEventListener('resize', listen)
    return () => window.removeEventListener('resize', listen)
  }, [])
}

const stops = (menu: HTMLElement | null) =>
  Array.from(menu?.querySelectorAll<HTMLElement>('button:enabled, input:enabled') ?? [])

/** Arrow keys and Tab go round inside the menu; a field keeps its own. */
function walk(event: KeyboardEvent<HTMLElement>): void {
  const back = event.key === 'ArrowUp' || (event.key === 'Tab' && event.shiftKey)
  if (!back && event.key !== 'ArrowDown' && event.key !== 'Tab') return
  const target = event.target as HTMLElement
  const ring = stops(event.currentTarget)
  if (ring.length === 0 || (target.matches('input') && event.key !== 'Tab')) return
  event.preventDefault()
  event.stopPropagation()
  const at = ring.indexOf(target)
  const next = back ? (at < 0 ? -1 : at - 1) : at + 1
  ring.at(next % ring.length)?.focus()
}

type Close = (run: () => void) => () => void

interface AssistantProps {
  library: LibraryProps
  notes: readonly Track[]
  close: Close
  onClose: () => void
}

/** Notes go to the people beside the stage. */
function AssistantEntries({ library, notes, close, onClose }: AssistantProps) {
  const { onSendStageAssistant, onUpdateTracks, showLocked, stageAssistantEditingDisabled } = library
  if (!onSendStageAssistant) return null
  const sent = checkOf(notes, (track) => track.stageAssistantAutoSend === true)
  return (
    <>
      <MenuItem role="button" icon="open" onClick={close(() => onSendStageAssistant(idsOf(notes)))}>
        {t('发送给台助')}
      </MenuItem>
      <MenuItem
        role="checkbox"
        icon="sequence"
        checked={sent}
        disabled={showLocked || stageAssistantEditingDisabled || !onUpdateTracks}
        onClick={() => {
          onUpdateTracks?.(idsOf(notes), { stageAssistantAutoSend: sent !== true })
          onClose()
        }}
      >
        {t('加入自动发送')}
      </MenuItem>
      <p className="note">{t('同分类手动顺序中，前一首音乐开始播放时发送；连续勾选的提示卡会一并显示。')}</p>
    </>
  )
}

interface ColourProps {
  library: LibraryProps
  ids: readonly string[]
  cards: readonly Track[]
}

function ColourSection({ library, ids, cards }: ColourProps) {
  const { fullCardColor, libraryView } = useUiPreferences()
  const { showLocked, onUpdateTracks } = library
  if (showLocked || !onUpdateTracks) return null
  const papers = cards.length > 0 && cards.every(isNoteTrack)
  const label = papers ? '卡片背景' : '卡片颜色'
  const filled = fullCardColor && libraryView === 'grid' && cards.every(isAudioTrack)
  return (
    <section>
      <p className="menu-heading">
        {t(label)}
        {ids.length > 1 && <span> · {t('应用到已选 {0} 项', [ids.length])}</span>}
      </p>
      <ColorPalette
        value={cards[0]?.cardColor}
        mixed={new Set(cards.map(({ cardColor }) => cardColor)).size > 1}
        presets={papers ? NOTE_BACKGROUND_PRESETS : undefined}
        label={label}
        defaultColor={filled ? DEFAULT_MUSIC_CARD_FILL : undefined}
        onChange={(cardColor) => onUpdateTracks(ids, { cardColor })}
      />
    </section>
  )
}

interface MusicProps {
  library: LibraryProps
  music: readonly Track[]
  close: Close
}

/** Where music sounds and what follows it. The marks leave Space and Enter to these entries. */
function MusicEntries({ library, music, close }: MusicProps) {
  const { showLocked, hasStandby = false, monitorEnabled, stopAfterPlayingIds } = library
  const { onRequestStandby, onMonitorOutputChange, onStopAfterPlayingChange } = library
  const ids = idsOf(music)
  const jumps = checkOf(music, (track) => track.jumpToStandby === true)
  const heard = checkOf(music, (track) => track.monitorOutput === true)
  const stopping = checkOf(music, (track) => stopAfterPlayingIds.includes(track.id))
  return (
    <>
      {onRequestStandby && (
        <>
          <MenuItem
            role="button"
            icon="to-standby"
            pressed={jumps === true}
            {...marked(MARK.standbyDestinationControls)}
            disabled={showLocked || !(hasStandby || jumps)}
            onClick={close(() => onRequestStandby(ids))}
          >
            {t('播放结束后跳转候场')}
          </MenuItem>
          {!hasStandby && <p className="note">{t('请先为本演出创建一个候场分类')}</p>}
        </>
      )}
      {monitorEnabled && onMonitorOutputChange && (
        <MenuItem
          role="checkbox"
          icon="monitor"
          checked={heard}
          {...marked(MARK.monitorOutputControls)}
          disabled={showLocked}
          onClick={close(() => onMonitorOutputChange(ids, heard !== true))}
        >
          {t('开启监听通道')}
        </MenuItem>
      )}
      {onStopAfterPlayingChange && (
        <MenuItem
          role="checkbox"
          icon="stop-after"
          checked={stopping}
          {...marked(MARK.stopAfterPlayingControls)}
          title={t('仅本次生效，播完后自动取消；再次点击可取消。')}
          disabled={showLocked || library.stopAfterPlayingDisabled}
          onClick={close(() => onStopAfterPlayingChange(ids, stopping !== true))}
        >
          {t('播放结束后停止')}
        </MenuItem>
      )}
    </>
  )
}
