import { normalizeUiTheme, type UiTheme } from '#shared/preferences/ui-theme'
import type { DialogColours } from '../host/host'

/** The native colours of a theme; the system's own controls know only a light and a dark scheme. */
export interface WindowAppearance {
  scheme: 'light' | 'dark'
  /** Background of the main window before its page has painted. */
  main: string
  /** Background of an auxiliary window. */
  auxiliary: string
  /** Title bar where the system draws its controls over the page, and their symbols. */
  title: string
  symbols: string
}

const appearances: Record<UiTheme, WindowAppearance> = {
  light: { scheme: 'light', main: '#f6faf9', auxiliary: '#f2f5f1', title: '#edf2ee', symbols: '#344c3f' },
  graphite: { scheme: 'dark', main: '#252525', auxiliary: '#252525', title: '#252525', symbols: '#ececec' },
  dark: { scheme: 'dark', main: '#090909', auxiliary: '#0b100d', title: '#101b16', symbols: '#d9e4dc' },
}

export function windowAppearance(theme: unknown): WindowAppearance {
  return appearances[normalizeUiTheme(theme)]
}

const dialogs: Record<UiTheme, DialogColours> = {
  light: {
    paper: '#f4f7f3',
    ink: '#132b21',
    detail: '#65756b',
    label: '#987130',
    line: '#c5d1c9',
    button: '#19523c',
    buttonInk: '#fff',
  },
  graphite: {
    paper: '#2c2c2c',
    ink: '#ececec',
    detail: '#c9c9c9',
    label: '#f2c38c',
    line: '#626262',
    button: '#9fc9b7',
    buttonInk: '#203e34',
  },
  dark: {
    paper: '#11251d',
    ink: '#edf3ed',
    detail: '#afbeb1',
    label: '#cfaf70',
    line: '#516859',
    button: '#c5dca8',
    buttonInk: '#172a20',
  },
}

/** The colours of the small dialog windows, which stand apart from the page and its styles. */
export function dialogColours(theme: unknown): DialogColours {
  return dialogs[normalizeUiTheme(theme)]
}
