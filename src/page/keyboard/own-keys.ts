import { byClass, byMark, CLASS, MARK } from '../marks'
import type { KeyPressFacts } from './key-press'

type Takes = (press: KeyPressFacts) => boolean

const among =
  (...keys: string[]): Takes =>
  ({ key }) =>
    keys.includes(key)
const activation: Takes = ({ isSpace, key }) => isSpace || key === 'Enter'
const activationAndArrows: Takes = (press) => activation(press) || press.isArrow

interface Owner {
  /** The region. */
  in: string
  /** The controls in it; without them, everything in it. */
  on?: string
  takes: Takes
}

const roles = (...names: string[]) => names.map((name) => `[role="${name}"]`).join(', ')
const presses = `button, ${roles('checkbox', 'radio')}`

/** Regions whose controls keep their own keys, even those that elsewhere belong to the show. */
const OWNERS: readonly Owner[] = [
  {
    // Elsewhere Page Down plays the next card, and Shift with an arrow zooms the waveform.
    in: byClass(CLASS.effectPanel),
    on: `${roles('slider')}, input[type="range" i]`,
    takes: ({ action }) => action !== 'toggle',
  },
  {
    in: byMark(MARK.monitorOutputControls),
    on: `select, button, ${roles('checkbox', 'switch')}`,
    takes: activationAndArrows,
  },
  {
    in: byMark(MARK.playbackDisplayControls),
    on: `input, button, ${roles('radio', 'switch')}`,
    takes: activationAndArrows,
  },
  { in: byMark(MARK.standbyDestinationControls), takes: activation },
  { in: byMark(MARK.fxPresetControl), on: presses, takes: activationAndArrows },
  { in: byMark(MARK.stopAfterPlayingControls), on: presses, takes: activationAndArrows },
  { in: byMark(MARK.editDialog), on: 'input[type="checkbox" i]', takes: ({ isSpace }) => isSpace },
  { in: byMark(MARK.waveformControls), takes: activationAndArrows },
  {
    in: byMark(MARK.settingsSubtabs),
    takes: (press) => activationAndArrows(press) || among('Home', 'End')(press),
  },
  {
    in: `${byMark(MARK.footerShortcutControls)}${byMark(MARK.keyExempt)}`,
    on: 'input[type="checkbox" i]',
    takes: activation,
  },
]

const PANEL_AREA = `${byClass(CLASS.settingsPanels)}[role="tabpanel"]`
const scrolls = among('ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End')

export function isOwnKey(press: KeyPressFacts): boolean {
  if (press.target?.matches(PANEL_AREA) && (press.isSpace || scrolls(press))) return true
  return OWNERS.some(
    (owner) => press.inside(owner.in) && (!owner.on || press.inside(owner.on)) && owner.takes(press),
  )
}
