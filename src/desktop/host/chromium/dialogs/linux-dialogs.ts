import { posix } from 'node:path'
import type { OpenDialog } from '../../host'
import type { ChooserOptions, Purpose, SystemDialog } from './choose-files'

/** The dialog programs of Linux desktops, the best one first. */
export const LINUX_DIALOGS = ['zenity', 'kdialog', 'yad'] as const

/** The dialog for a place: where to save a file, or a folder. */
export function linuxChooser(
  purpose: Purpose,
  options: ChooserOptions,
  findOnPath: (names: readonly string[]) => string | null,
): SystemDialog | null {
  const program = findOnPath(LINUX_DIALOGS)
  if (!program) return null
  const { title, button, defaultPath } = options
  // Folders that match no pattern would be grey, and couldn't be chosen.
  const patterns = patternsOf(purpose === 'save' ? options.filters : [], (one) => `*.${one}`)
  if (program.endsWith('kdialog')) {
    const kind = purpose === 'save' ? '--getsavefilename' : '--getexistingdirectory'
    const filter = patterns.map(({ name, list }) => `${name} (${list})`).join('\n')
    return {
      program,
      args: [...given('--title', title), kind, noOption(defaultPath ?? '.'), ...(filter ? [filter] : [])],
    }
  }
  const zenity = program.endsWith('zenity')
  return gtkDialog(program, {
    flags: [
      // Yad opens it in a corner, and so small that only few rows are seen.
      ...(zenity ? ['--file-selection'] : ['--file', '--center', '--width=800', '--height=600']),
      ...(purpose === 'save' ? ['--save', '--confirm-overwrite'] : ['--directory']),
      ...(!zenity && button ? ['--button=gtk-cancel:1', `--button=${button}:0`] : []),
    ],
    title,
    begin: purpose === 'folder' ? inside(defaultPath) : defaultPath,
    patterns,
  })
}

interface GtkDialog {
  flags: readonly string[]
  title: string | undefined
  begin: string | undefined
  patterns: readonly { name: string; list: string }[]
}

const gtkDialog = (program: string, { flags, title, begin, patterns }: GtkDialog): SystemDialog => ({
  program,
  args: [
    ...flags,
    ...(title ? [`--title=${title}`] : []),
    ...(begin ? [`--filename=${begin}`] : []),
    ...patterns.map(({ name, list }) => `--file-filter=${name} | ${list}`),
  ],
})

/** Without the last slash a dialog begins above the folder, and with it selected: one key would import it all. */
const inside = (folder: string | undefined) => folder && posix.join(folder, '/')

const patternsOf = (filters: ChooserOptions['filters'] = [], pattern: (extension: string) => string) =>
  filters.map(({ name, extensions }) => ({ name, list: extensions.map(pattern).join(' ') }))

/** A show may have a name that begins like an option. */
const noOption = (path: string) => (path.startsWith('-') ? `./${path}` : path)

const given = (name: string, value: string | undefined) => (value ? [name, value] : [])

/**
 * The system's dialog for files on Linux; null where the browser's own one serves. There that takes a double click and
 * Enter for "Cancel", unless the desktop lends it another one. The answer has a line for each file.
 */
export function filesChooser(
  platform: string,
  { title, defaultPath, several, filters }: OpenDialog,
  findOnPath: (names: readonly string[]) => string | null,
): SystemDialog | null {
  const program = platform === 'linux' ? findOnPath(['zenity']) : null
  if (!program) return null
  return gtkDialog(program, {
    flags: ['--file-selection', ...(several ? ['--multiple', '--separator=\n'] : [])],
    title,
    begin: inside(defaultPath),
    patterns: patternsOf(filters, anyCase),
  })
}

/** Recorders and old computers write SONG.MP3. */
const anyCase = (extension: string) =>
  extension === '*' ? '*' : `*.${extension} *.${extension.toUpperCase()}`
