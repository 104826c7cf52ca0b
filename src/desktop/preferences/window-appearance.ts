import { normalizeUiTheme, type UiTheme } from '#shared/preferences/ui-theme'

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
