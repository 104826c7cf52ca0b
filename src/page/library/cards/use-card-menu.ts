import { type MouseEvent, type RefObject, useCallback, useRef, useState } from 'react'
import { ATTRIBUTE } from '../../marks'
import { windowScale } from '../../windows/measures'
import type { LibraryProps } from '../props'
import type { OpenMenu } from './card-menu'

/** As its style has it, at an interface scale of 100 %. */
const MENU_WIDTH = 240
/** Below the button that opens the add menu. */
const GAP = 6

interface CardMenuInputs {
  props: LibraryProps
  isList: boolean
  viewport: RefObject<HTMLElement | null>
  slotAt: (element: Element, x: number, y: number) => number | null
}

/** Which menu a right click opens, and what it acts on. */
export function useCardMenu({ props, isList, viewport, slotAt }: CardMenuInputs) {
  const { activeProject, activeCategoryId, visible, search, selectedIds, showLocked } = props
  const [open, setOpen] = useState<OpenMenu | null>(null)
  const addButton = useRef<HTMLButtonElement>(null)
  const close = useCallback(() => setOpen(null), [])

  function openCardMenu(event: MouseEvent, id: string): void {
    const { onAddNote, onUpdateTracks, onDeleteTracks, onRequestStandby, onSendStageAssistant } = props
    const track = visible.find((one) => one.id === id)
    if (!track || !(onAddNote || onUpdateTracks || onDeleteTracks || onRequestStandby)) return
    // Sending a note changes nothing in the show.
    if (showLocked && !(track.kind === 'note' && onSendStageAssistant)) return
    event.preventDefault()
    event.stopPropagation()
    const isSelected = selectedIds.includes(id)
    if (!isSelected) props.onSelect(track, 'replace')
    setOpen({ x: event.clientX, y: event.clientY, trackId: id, ids: isSelected ? selectedIds : [id] })
  }

  function openAddMenu(event: MouseEvent, element: Element): void {
    const inCards = viewport.current?.contains(element)
    if (showLocked || !inCards || !(props.onAddNote || props.onAddProgram)) return
    event.preventDefault()
    event.stopPropagation()
    const slot = slotAt(element, event.clientX, event.clientY)
    const hasCells = !isList && search.trim() === '' && slot !== null
    const scope = activeCategoryId === null ? 'all' : 'category'
    const placement = hasCells ? { placement: { scope, slot } as const } : {}
    setOpen({ x: event.clientX, y: event.clientY, trackId: null, ids: [], ...placement })
  }

  return {
    open,
    close,
    addButton,
    toggleAddMenu() {
      const button = addButton.current?.getBoundingClientRect()
      const isOpen = open !== null && open.trackId === null
      if (isOpen || !button) return close()
      const x = button.right - MENU_WIDTH * windowScale()
      setOpen({ x, y: button.bottom + GAP, trackId: null, ids: [] })
    },
    onContextMenu(event: MouseEvent) {
      const element = event.target as Element
      if (element.closest(`[${ATTRIBUTE.standbyStatus}]`)) return event.preventDefault()
      if (!activeProject) return
      const id = element.closest(`[${ATTRIBUTE.trackId}]`)?.getAttribute(ATTRIBUTE.trackId)
      if (id && visible.some((track) => track.id === id)) openCardMenu(event, id)
      else openAddMenu(event, element)
    },
  }
}
