import { clamp } from '#shared/values'
import { find, setFlag, setText } from '../../common/dom'
import type { Touch } from './gesture'

const TOP = 8

export interface HintPlace {
  /** How far it keeps from the sides of the window, and above the finger, in px. */
  readonly aside: number
  readonly above: number
}

/** What a finger is doing, told beside it, since it hides what lies beneath. */
export interface Hint {
  show(touch: Touch, text: string, isReady: boolean): void
  hide(): void
}

export function createHint({ aside, above }: HintPlace): Hint {
  const element = find('#hint')
  return {
    show({ clientX, clientY }, text, isReady) {
      element.hidden = false
      setText(element, text)
      setFlag(element, 'ready', isReady)
      element.style.left = `${clamp(clientX, aside, Math.max(aside, innerWidth - aside))}px`
      element.style.top = `${Math.max(TOP, clientY - above)}px`
    },
    hide() {
      element.hidden = true
    },
  }
}
