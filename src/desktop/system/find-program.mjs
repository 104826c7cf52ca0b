// Plain JavaScript, because `npm start` looks for browser and FFmpeg before anything is built.
import { accessSync, constants, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'

const local = process.env.LOCALAPPDATA ?? ''
const windowsFolders = [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], local].filter(Boolean)
/** Of all folders the first program is preferred, wherever it was installed. */
const inEach = (folders, paths) => paths.flatMap((path) => folders.map((folder) => join(folder, path)))
const onWindows = (...paths) => inEach(windowsFolders, paths)
const applications = ['/Applications', join(homedir(), 'Applications')]

/** Each program: the setting that names it, its names on PATH, and its usual places. */
const PROGRAMS = {
  browser: {
    setting: 'OMBRIX_BROWSER',
    names: [
      'chromium',
      'chromium-browser',
      'google-chrome-stable',
      'google-chrome',
      'microsoft-edge',
      'chrome',
      'msedge',
    ],
    places: {
      linux: [
        '/usr/lib/chromium/chromium',
        '/opt/google/chrome/chrome',
        '/opt/microsoft/msedge/msedge',
        '/snap/bin/chromium',
      ],
      darwin: inEach(
        applications,
        ['Chromium', 'Google Chrome', 'Microsoft Edge'].map((name) => `${name}.app/Contents/MacOS/${name}`),
      ),
      win32: onWindows(
        'Google\\Chrome\\Application\\chrome.exe',
        'Chromium\\Application\\chrome.exe',
        'Microsoft\\Edge\\Application\\msedge.exe',
      ),
    },
  },
  ffmpeg: {
    setting: 'OMBRIX_FFMPEG',
    names: ['ffmpeg'],
    places: {
      linux: ['/usr/bin/ffmpeg', '/usr/local/bin/ffmpeg'],
      darwin: ['/opt/homebrew/bin/ffmpeg', '/usr/local/bin/ffmpeg'],
      win32: onWindows('ffmpeg\\bin\\ffmpeg.exe', 'Microsoft\\WinGet\\Links\\ffmpeg.exe'),
    },
  },
}

/** The path of an installed program, or null. A setting that names no program is an error, not a wish. */
export function findProgram(name, platform = process.platform) {
  const { setting, names, places } = PROGRAMS[name]
  const chosen = process.env[setting]
  if (chosen) {
    if (isProgram(chosen)) return chosen
    throw new Error(`${setting} names "${chosen}", which is not a program`)
  }
  return findOnPath(names, platform) ?? (places[platform] ?? []).find(isProgram) ?? null
}

/** The path of the first of these commands that PATH knows, or null. */
export function findOnPath(names, platform = process.platform) {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const ending = platform === 'win32' ? '.exe' : ''
  for (const name of names) {
    const found = folders.map((folder) => join(folder, name + ending)).find(isProgram)
    if (found) return found
  }
  return null
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
