import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { processFacts } from '../../../system/process-facts.mjs'

const BLOCK = 2

/** What can be told to the browser only through its own settings. */
const SETTINGS = {
  // On Linux, what the browser paints itself has the colours of the toolkit, which gets them from us.
  extensions: { theme: { system_theme: 1 } },
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  // Pages get no such device and are not asked to choose one.
  profile: {
    default_content_setting_values: {
      usb_guard: BLOCK,
      hid_guard: BLOCK,
      serial_guard: BLOCK,
      bluetooth_guard: BLOCK,
    },
  },
}

/** Ubuntu installs its browser so: walled off from much of the system. */
export const isSnap = (executable: string) =>
  basename(executable).startsWith('chromium') && existsSync('/snap/bin/chromium')

/**
 * The profile lies with the program's data. A snap can't reach hidden folders and gets one where it may write.
 */
export function profileFolder(userData: string, executable: string): string {
  if (!isSnap(executable)) return join(userData, 'browser')
  const name = createHash('sha256').update(userData).digest('hex').slice(0, 16)
  return join(homedir(), 'snap/chromium/common/ombrixlive', name)
}

/** Gives a new profile its settings, and one whose settings are damaged; the browser adds its own to them. */
export function prepareProfile(folder: string): void {
  const file = join(folder, 'Default', 'Preferences')
  if (isJson(file)) return
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 })
  writeFileSync(file, JSON.stringify(SETTINGS))
}

function isJson(file: string): boolean {
  try {
    JSON.parse(readFileSync(file, 'utf8'))
    return true
  } catch {
    return false
  }
}

const PATIENCE_MS = 3_000
const KILL_LIMIT_MS = 2_000
/** The browser keeps it open on Windows, where nobody can remove it then. */
const WINDOWS_LOCK = 'lockfile'
/** The browser's lock on Linux and macOS. A power cut leaves it behind, and no browser starts beside it. */
const LOCK = ['SingletonLock', 'SingletonSocket', 'SingletonCookie']

/**
 * The browser of a killed run needs a moment to end. A new one started meanwhile would hand its window over to
 * it, and be lost with it. One that hangs is killed: only this program uses the profile, and it runs once.
 */
export async function profileReleased(folder: string, patienceMs = PATIENCE_MS): Promise<void> {
  const killAt = Date.now() + patienceMs
  for (let id = await userOf(folder); id !== null; id = await userOf(folder)) {
    if (Date.now() > killAt + KILL_LIMIT_MS) throw new Error(`Another browser uses the folder ${folder}`)
    if (Date.now() > killAt && id !== 'unknown') kill(id)
    await sleep(50)
  }
  for (const name of LOCK) rmSync(join(folder, name), { force: true })
}

/**
 * The browser that has the profile. The lock names a process, which may be another program's by now, after a name
 * that the computer once had.
 */
async function userOf(folder: string): Promise<number | 'unknown' | null> {
  try {
    rmSync(join(folder, WINDOWS_LOCK), { force: true })
  } catch {
    return 'unknown'
  }
  let id: number
  try {
    id = Number(readlinkSync(join(folder, 'SingletonLock')).split('-').at(-1))
  } catch {
    return null
  }
  const line = `${(await processFacts(id))?.line} `
  return line.includes(`--user-data-dir=${folder} `) ? id : null
}

function kill(id: number): void {
  try {
    process.kill(id, 'SIGKILL')
  } catch {
    // It has just ended, or belongs to somebody else.
  }
}
