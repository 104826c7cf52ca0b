import { ATTRIBUTE, byClass, byMark, CLASS, MARK } from '../marks'

/**
 * What lies over the window at this moment. Keys, gestures and controllers each respect some of it;
 * every answer is looked up when it is asked for.
 */
export function pageBlocks(page: Document) {
  const has = (selector: string) => page.querySelector(selector) !== null
  return {
    /** A part that keeps every key to itself. */
    get modal() {
      return has(MODAL)
    },
    get dialog() {
      return has('[role="dialog"]')
    },
    get menu() {
      return has('[role="menu"]')
    },
    /** A menu or popover, or a marker on its way to a card. */
    get dismissable() {
      return has(byMark(MARK.escapeDismiss))
    },
    /** A message to the stage covers the waveform. */
    get notice() {
      return has(byClass(CLASS.monitorNotice))
    },
    /** Escape belongs to the divider that is being dragged. */
    get panelResize() {
      return has(byClass(CLASS.resizing))
    },
  }
}

const MODAL = [
  `[${ATTRIBUTE.startupSplash}]`,
  byMark(MARK.standbyDestinationDialog),
  byMark(MARK.lyricsModal),
  byMark(MARK.developerInfoModal),
  byMark(MARK.firewallModal),
  'dialog[open][aria-modal="true"]',
].join(', ')
