/** The themes in the order in which they are offered; label and description are source texts for `t`. */
export const UI_THEMES = [
  { id: 'light', label: '晨雾白', description: '经典浅色' },
  { id: 'graphite', label: '夜石墨', description: '石墨深灰' },
  { id: 'dark', label: '深林绿', description: '经典深色' },
] as const

export type UiTheme = (typeof UI_THEMES)[number]['id']

export function isUiTheme(value: unknown): value is UiTheme {
  return UI_THEMES.some((theme) => theme.id === value)
}

/** "rock" is the identifier of a palette that "graphite" has replaced. */
export function migrateUiTheme(value: unknown): unknown {
  return value === 'rock' ? 'graphite' : value
}

export function normalizeUiTheme(value: unknown): UiTheme {
  const theme = migrateUiTheme(value)
  return isUiTheme(theme) ? theme : 'light'
}
