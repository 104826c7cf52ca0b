import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react'
import type { Stop } from '#shared/scope'
import { isCapturingShortcut, isOpenNativeSelect } from './keyboard/playback-surface'

interface Entry {
  readonly order: number
  readonly close: () => void
}

/** What is open in each document, the newest last. */
const stacks = new WeakMap<Document, Entry[]>()
let opened = 0

function stackOf(page: Document): Entry[] {
  const known = stacks.get(page)
  if (known) return known
  const stack: Entry[] = []
  stacks.set(page, stack)
  // On its way down, as the key dispatcher takes it, which further windows don't have: what is open goes first.
  page.addEventListener(
    'keydown',
    (event) => {
      const answer = event.defaultPrevented ? undefined : askEscape(event, page)
      if (typeof answer !== 'function') return
      event.preventDefault()
      event.stopPropagation()
      if (!event.repeat) answer()
    },
    true,
  )
  return stack
}

function add(page: Document, entry: Entry): Stop {
  const stack = stackOf(page)
  stack.push(entry)
  stack.sort((a, b) => a.order - b.order)
  return () => {
    const at = stack.indexOf(entry)
    if (at >= 0) stack.splice(at, 1)
  }
}

/** For what is no component: Escape calls `close` until the answer is called. */
export function addEscape(page: Document, close: () => void): Stop {
  opened += 1
  return add(page, { order: opened, close })
}

interface EscapeOptions {
  /** Closing would cut off work: the key is taken, and nothing happens. */
  busy?: boolean
  /** Something that it draws, for what may stand in a further window. */
  surface?: RefObject<Element | null>
}

/** Escape closes this, as long as the component exists and nothing newer is open in its window. */
export function useEscape(close: () => void, { busy = false, surface }: EscapeOptions = {}): void {
  // Taken while drawing: a parent is drawn before what stands in it, but its effects run after.
  const [order] = useState(() => {
    opened += 1
    return opened
  })
  const onEscape = useEffectEvent(() => {
    if (!busy) close()
  })
  useLayoutEffect(
    () => add(surface?.current?.ownerDocument ?? document, { order, close: () => onEscape() }),
    [order, surface],
  )
}

/**
 * What becomes of a key: a function closes what was opened last; "leave" when Escape is meant for something
 * smaller: an input method, a recorder that waits for a key, a native list. Undefined, it is no matter of this stack.
 */
export function askEscape(
  event: KeyboardEvent,
  page: Document,
  target = event.target,
): (() => void) | 'leave' | undefined {
  const newest = event.key === 'Escape' ? stacks.get(page)?.at(-1) : undefined
  if (!newest) return undefined
  const composing = event.isComposing || event.keyCode === 229
  return composing || isCapturingShortcut(page) || isOpenNativeSelect(target) ? 'leave' : newest.close
}
