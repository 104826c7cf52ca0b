import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import { ask, runPowerShell, powerShellText as text } from '../../../system/system-programs'
import { powerShellPath } from '../../../system/windows-folder'
import type { OpenDialog, SaveDialog } from '../../host'
import type { Session } from '../browser/connection'
import { userPath } from '../system/paths'
import { linuxChooser } from './linux-dialogs'

export type ChooserOptions = Pick<SaveDialog, 'title' | 'button' | 'defaultPath' | 'filters'>
export type Purpose = 'save' | 'folder'

/** A program of the system that asks or tells something, and ends with that. */
export interface SystemDialog {
  program: string
  args: string[]
}

/** The system's own dialog for a place: where to save a file, or a folder. Null where there is none. */
export function placeChooser(
  platform: string,
  purpose: Purpose,
  options: ChooserOptions,
  findOnPath: (names: readonly string[]) => string | null,
): SystemDialog | null {
  if (platform === 'darwin') return appleScript(purpose, options)
  if (platform === 'win32') return windowsForm(purpose, options)
  return linuxChooser(purpose, options, findOnPath)
}

/** The values travel as arguments, never as part of the script. */
function appleScript(purpose: Purpose, { title = '', defaultPath = '' }: ChooserOptions): SystemDialog {
  const cut = Math.max(0, defaultPath.lastIndexOf('/'))
  const [folder, name] =
    purpose === 'save' ? [defaultPath.slice(0, cut), basename(defaultPath)] : [defaultPath, '']
  const place = folder ? ' default location (POSIX file (item 2 of argv))' : ''
  const choose =
    purpose === 'save'
      ? `choose file name with prompt (item 1 of argv) default name (item 3 of argv)${place}`
      : `choose folder with prompt (item 1 of argv)${place}`
  const script = ['on run argv', `POSIX path of (${choose})`, 'end run']
  return { program: 'osascript', args: [...script.flatMap((line) => ['-e', line]), title, folder, name] }
}

function windowsForm(
  purpose: Purpose,
  { title = '', defaultPath = '', filters = [] }: ChooserOptions,
): SystemDialog {
  const filter = filters.map(
    ({ name, extensions }) => `${name}|${extensions.map((one) => `*.${one}`).join(';')}`,
  )
  const script =
    purpose === 'save'
      ? [
          '$d = New-Object System.Windows.Forms.SaveFileDialog',
          `$d.Title = ${text(title)}`,
          `$d.Filter = ${text(filter.join('|'))}`,
          `$p = ${text(defaultPath)}`,
          'if ($p) { $d.InitialDirectory = [IO.Path]::GetDirectoryName($p); $d.FileName = [IO.Path]::GetFileName($p) }',
          "if ($d.ShowDialog($f) -eq 'OK') { $d.FileName }",
        ]
      : [
          '$d = New-Object System.Windows.Forms.FolderBrowserDialog',
          `$d.Description = ${text(title)}`,
          `$d.SelectedPath = ${text(defaultPath)}`,
          "if ($d.ShowDialog($f) -eq 'OK') { $d.SelectedPath }",
        ]
  return beforeAllWindows(['[Console]::OutputEncoding = [Text.Encoding]::UTF8', ...script])
}

/** Windows shows the dialogs of a script that has this form "$f" to belong to: else behind the player, or never. */
export function beforeAllWindows(script: readonly string[]): SystemDialog {
  const start = [
    'Add-Type -AssemblyName System.Windows.Forms',
    '$f = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true; Opacity = 0; ShowInTaskbar = $false }',
    '$f.Show()',
  ]
  return { program: powerShellPath(), args: ['-STA', ...runPowerShell([...start, ...script].join('\n'))] }
}

/** Linux dialogs refuse Chinese words where no language is set, or one that isn't installed. Every system has this. */
const PLAIN_LANGUAGE = { LC_ALL: 'C.UTF-8' }

/** Somebody may take all songs of a large folder, each with its whole path. */
const LONGEST_ANSWER = 64 * 1024 * 1024

/** Null when the operator chose nothing, or when the dialog was taken away by `leaving`. */
export async function choosePlace(
  dialog: SystemDialog,
  leaving: AbortSignal,
  language: NodeJS.ProcessEnv = {},
): Promise<string | null> {
  const { program, args } = dialog
  // A name without a folder stands where the dialog program does, and that would be in our own folder.
  const documents = userPath('documents')
  const folder = existsSync(documents) ? documents : userPath('home')
  const environment = { ...process.env, ...language }
  try {
    const options = { limitMs: 0, signal: leaving, folder, environment, largestOutput: LONGEST_ANSWER }
    return (await ask(program, args, options)) || null
  } catch (error) {
    if (leaving.aborted || wasDismissed(program, error as Error & { code?: unknown })) return null
    if (process.platform !== 'linux' || language === PLAIN_LANGUAGE) throw error
    return choosePlace(dialog, leaving, PLAIN_LANGUAGE)
  }
}

/** Each program has its own way of saying that its dialog was left by a button, by Escape or by its cross. */
function wasDismissed(program: string, { code, message }: Error & { code?: unknown }): boolean {
  if (program === 'osascript') return message.includes('(-128)')
  return code === 1 || (program.endsWith('yad') && code === 252)
}

/** The browser's own dialog for files, and the native paths of what was chosen there. */
export async function chooseFiles(session: Session, options: OpenDialog): Promise<string[]> {
  const accept = (options.filters ?? []).flatMap(({ extensions }) => extensions.map((one) => `.${one}`))
  const facts = JSON.stringify({
    multiple: options.several ?? false,
    accept: accept.includes('.*') ? '' : accept.join(),
  })
  const chosen = await session.call('Runtime.evaluate', {
    expression: `new Promise((resolve) => {
      const input = Object.assign(document.createElement('input'), { type: 'file' }, ${facts})
      input.addEventListener('change', () => resolve([...input.files]))
      input.addEventListener('cancel', () => resolve([]))
      input.click()
    })`,
    userGesture: true,
    awaitPromise: true,
    objectGroup: 'chosen files',
  })
  try {
    const { result } = await session.call('Runtime.getProperties', {
      objectId: chosen.result.objectId!,
      ownProperties: true,
    })
    const files = result.filter(({ name, value }) => /^\d+$/.test(name) && value?.objectId)
    return await Promise.all(
      files.map(
        async ({ value }) => (await session.call('DOM.getFileInfo', { objectId: value!.objectId! })).path,
      ),
    )
  } finally {
    session.call('Runtime.releaseObjectGroup', { objectGroup: 'chosen files' }).catch(() => {})
  }
}
