import type { Scene } from './scenes'

/** The library in its views, and every state of a card. */
export const LIBRARY_SCENES: readonly Scene[] = [
  { name: 'cards', path: '/sheet.html?cards', width: 1240 },
  { name: 'cards-filled', path: '/sheet.html?cards=filled', width: 1240 },
]
