import { byClass, CLASS } from '../marks'

/** How much larger than designed the main window is drawn. */
export const windowScale = (): number =>
  Number(document.documentElement.style.getPropertyValue('--scale')) || 1

export const transport = (): Element | null => document.querySelector(byClass(CLASS.transport))

/** Where an element ends, from the window's upper edge; 0 without one. */
export const footOf = (element: Element | null): number => element?.getBoundingClientRect().bottom ?? 0

export const transportFoot = (): number => footOf(transport())
