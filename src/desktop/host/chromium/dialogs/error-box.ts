import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { findOnPath } from '../../../system/find-program.mjs'
import { OWN_GROUP } from '../../../system/own-group'
import { powerShellText } from '../../../system/system-programs'
import { beforeAllWindows, type SystemDialog } from './choose-files'
import { LINUX_DIALOGS } from './linux-dialogs'

/** The system's own box for an error, where the browser can't open one. Null where there is none. */
export function errorBox(
  platform: string,
  title: string,
  text: string,
  findOnPath: (names: readonly string[]) => string | null,
): SystemDialog | null {
  if (platform === 'darwin') {
    const script = ['on run argv', 'display alert (item 1 of argv) message (item 2 of argv)', 'end run']
    return { program: 'osascript', args: [...script.flatMap((line) => ['-e', line]), title, text] }
  }
  if (platform === 'win32') {
    const words = [text, title].map(powerShellText).join(', ')
    return beforeAllWindows([`[System.Windows.Forms.MessageBox]::Show($f, ${words}, 'OK', 'Error')`])
  }
  const program = findOnPath(LINUX_DIALOGS)
  if (!program) return null
  if (program.endsWith('kdialog')) return { program, args: ['--title', title, '--error', text] }
  const kind = program.endsWith('zenity')
    ? ['--error']
    : ['--center', '--image=dialog-error', '--button=gtk-ok:0']
  return { program, args: [...kind, '--no-markup', `--title=${title}`, `--text=${text}`] }
}

/** Where that fails too, the terminal has it. */
export function showErrorBox(title: string, text: string): { closed: Promise<unknown>; close(): void } {
  const box = errorBox(process.platform, title, text, findOnPath)
  if (!box) return { closed: Promise.resolve(), close() {} }
  const shown = spawn(box.program, box.args, { stdio: 'ignore', ...OWN_GROUP })
  const closed = once(shown, 'exit').catch(() => {})
  shown.unref()
  return { closed, close: () => void shown.kill() }
}
