// Makes sure that everything the player needs is there. Plain Node without packages, since it installs them.
import { execFileSync, spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { findOnPath, findProgram } from '../src/desktop/system/find-program.mjs'
import { buildFolder, root } from './places.mjs'
import { ToldError } from './told-error.mjs'
import { tryFfmpeg } from './try-ffmpeg.mjs'

/** A fresh system installs its updates by itself, and locks out everybody else meanwhile. */
const LOCK_LIMIT_MS = 600_000
const LOCK_PAUSE_MS = 2_000

const isUbuntu = () => {
  try {
    return /^ID=ubuntu$/m.test(readFileSync('/etc/os-release', 'utf8'))
  } catch {
    return false
  }
}

/** What is looked for, how it is called, and what brings it on each kind of system. */
const NEEDS = {
  browser: {
    name: 'a Chromium, Chrome or Edge browser',
    found: () => findProgram('browser'),
    apt: isUbuntu() ? ['chromium-browser'] : ['chromium', 'chromium-sandbox'],
    brew: '--cask google-chrome',
    winget: 'Google.Chrome',
    other: 'chromium',
  },
  ffmpeg: {
    name: 'FFmpeg',
    found: () => findProgram('ffmpeg'),
    apt: ['ffmpeg'],
    brew: 'ffmpeg',
    winget: 'Gyan.FFmpeg',
    other: 'ffmpeg',
  },
  /** Brings up the system's own dialog for saving a file; without it the player works all the same. */
  dialogs: {
    optional: true,
    found: () => process.platform !== 'linux' || findOnPath(['zenity', 'kdialog', 'yad']),
    apt: ['yad'],
  },
  /** Records what the computer plays; without it the player has no recording cards. */
  recorder: {
    optional: true,
    found: () => process.platform !== 'linux' || (findOnPath(['parec']) && findOnPath(['pactl'])),
    apt: ['pulseaudio-utils'],
  },
}

/** The whole-application tests have a screen and a sound server of their own. */
const TEST_NEEDS = {
  screen: {
    name: 'Xvfb with xprop',
    found: () => findOnPath(['Xvfb']) && findOnPath(['xprop']),
    apt: ['xvfb', 'x11-utils'],
    other: 'xorg-x11-server-Xvfb xprop',
  },
  sound: {
    name: 'PulseAudio',
    found: () => findOnPath(['pulseaudio']) && findOnPath(['pactl']),
    apt: ['pulseaudio', 'pulseaudio-utils'],
    other: 'pulseaudio',
  },
  font: {
    name: 'a Chinese font',
    found: () => findOnPath(['fc-list']) && ask('fc-list', [':lang=zh', 'family']) !== '',
    apt: ['fontconfig', 'fonts-noto-cjk'],
    other: 'google-noto-sans-cjk-fonts',
  },
  /** Presses real keys; without it only the test of those is left out. */
  keys: {
    optional: true,
    found: () => findOnPath(['xdotool']),
    apt: ['xdotool'],
  },
}

/**
 * Ends with one sentence when something is missing that can't be installed from here. What the player can do without
 * comes along with the rest, or when `all` asks for it: no later start waits for a network that isn't there.
 */
export async function setUp({ tests = false, all = false } = {}) {
  const isNew = installPackages()
  const needs = Object.values(tests && process.platform === 'linux' ? { ...NEEDS, ...TEST_NEEDS } : NEEDS)
  const look = () => needs.filter((need) => !need.found())
  const isNeeded = ({ optional }) => !optional
  let missing = look()
  const installs = missing.some(isNeeded) || (missing.length > 0 && (all || isNew))
  if (installs && canUseApt()) {
    installWithApt(missing.flatMap(({ apt }) => apt))
    missing = look()
  }
  const needed = missing.filter(isNeeded)
  if (needed.length > 0) throw new ToldError(explain(needed))
  tryFfmpeg(findProgram('ffmpeg'), buildFolder)
}

/** Runs a tool of this folder after setting up; false when it was stopped, told in a sentence and not as a stack. */
export async function runTool(job, options) {
  try {
    await setUp(options)
    await job()
    return true
  } catch (error) {
    console.error(error instanceof ToldError ? error.message : error)
    process.exitCode = 1
    return false
  }
}

/** True when they had to be installed. */
function installPackages() {
  if (packagesFit()) return false
  console.log('Installing packages …')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  const { status } = spawnSync(npm, ['ci', '--no-audit', '--no-fund'], {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  })
  if (status !== 0) throw new ToldError('The packages could not be installed. Try: npm ci')
  return true
}

/** True when every package of the lock file is installed in its version, save those for other systems. */
function packagesFit() {
  const read = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages
  try {
    const installed = read('node_modules/.package-lock.json')
    return Object.entries(read('package-lock.json')).every(
      ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
    )
  } catch {
    return false
  }
}

const isRoot = () => process.getuid?.() === 0

function canUseApt() {
  if (!findOnPath(['apt-get'])) return false
  return isRoot() || (findOnPath(['sudo']) !== null && spawnSync('sudo', ['-n', 'true']).status === 0)
}

function installWithApt(packages) {
  console.log(`Installing ${packages.join(', ')} …`)
  const deadline = Date.now() + LOCK_LIMIT_MS
  let waiting = false
  const apt = (...args) => {
    // The messages are searched for the lock, so they must come in English.
    const command = ['env', 'LC_ALL=C', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', '-qq', ...args]
    const [program, ...rest] = isRoot() ? command : ['sudo', '-n', ...command]
    for (;;) {
      const { status, stdout, stderr } = spawnSync(program, rest, {
        encoding: 'utf8',
        stdio: ['ignore', 'pipe', 'pipe'],
      })
      if (status === 0) return
      const output = `${stdout}${stderr}`.trim()
      if (!output.includes('Could not get lock') || Date.now() > deadline) {
        console.error(output.split('\n').slice(-5).join('\n'))
        return
      }
      if (!waiting) console.log('Another installation is running; waiting for its end …')
      waiting = true
      pause(LOCK_PAUSE_MS)
    }
  }
  apt('update')
  apt('install', '--yes', '--no-install-recommends', ...packages)
}

const pause = (ms) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)

function explain(needs) {
  const names = needs.map(({ name }) => name).join(' and ')
  const commands = {
    darwin: needs.map(({ brew }) => `brew install ${brew}`),
    win32: needs.map(({ winget }) => `winget install ${winget}`),
    linux: linuxCommand(needs),
  }
  const command = commands[process.platform]?.join(' && ')
  // Winget's programs are known to terminals that open after it.
  const again = process.platform === 'win32' ? '. Then start again in a new terminal.' : ''
  return `The player needs ${names}.${command ? ` Install with: ${command}${again}` : ''}`
}

function linuxCommand(needs) {
  if (findOnPath(['apt-get'])) return [`sudo apt-get install ${needs.flatMap(({ apt }) => apt).join(' ')}`]
  const managers = [
    ['dnf', 'sudo dnf install'],
    ['zypper', 'sudo zypper install'],
    ['pacman', 'sudo pacman -S'],
    ['apk', 'sudo apk add'],
  ]
  const [, install] = managers.find(([name]) => findOnPath([name])) ?? []
  return install ? [`${install} ${needs.map(({ other }) => other).join(' ')}`] : []
}

function ask(program, args) {
  try {
    return execFileSync(program, args, { encoding: 'utf8' }).trim()
  } catch {
    return ''
  }
}

if (import.meta.url === pathToFileURL(process.argv[1]).href)
  await runTool(() => {}, { tests: true, all: true })
