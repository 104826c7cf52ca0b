import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export interface EmptyWindow {
  scheme: 'light' | 'dark'
  background: string
}

const THEME = 'ombrixlive'

/** Each generation of the toolkit has a folder and a plain theme of its own. */
const PLAIN_THEMES = {
  'gtk-3.0': { light: 'Adwaita/gtk-contained.css', dark: 'Adwaita/gtk-contained-dark.css' },
  'gtk-4.0': { light: 'Default/Default-light.css', dark: 'Default/Default-dark.css' },
}

/**
 * On Linux the toolkit paints a window until its page does, and between two pages: a light one would light up a
 * dark stage. It gets the program's own ground, by a theme in this folder; without a folder that it can read, a
 * plain one of the same scheme. Answers the environment that names the theme.
 */
export function emptyWindowTheme(
  folder: string | null,
  { scheme, background }: EmptyWindow,
): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return {}
  const named = (theme: string) => (scheme === 'dark' ? `${theme}:dark` : theme)
  // The list of folders can't hold a path with a colon.
  if (folder === null || folder.includes(':')) return { GTK_THEME: named('Adwaita') }
  try {
    writeTheme(folder, { scheme, background })
  } catch {
    // A full disk costs the exact colour, not the start.
    return { GTK_THEME: named('Adwaita') }
  }
  const others = process.env.XDG_DATA_DIRS || '/usr/local/share:/usr/share'
  return { GTK_THEME: named(THEME), XDG_DATA_DIRS: `${folder}:${others}` }
}

function writeTheme(folder: string, { scheme, background }: EmptyWindow): void {
  for (const [generation, plain] of Object.entries(PLAIN_THEMES)) {
    const place = join(folder, 'themes', THEME, generation)
    mkdirSync(place, { recursive: true })
    const css = `@import url("resource:///org/gtk/libgtk/theme/${plain[scheme]}");
window, .background, .view, .view text { background-color: ${background}; }
`
    writeFileSync(join(place, scheme === 'dark' ? 'gtk-dark.css' : 'gtk.css'), css)
  }
}
