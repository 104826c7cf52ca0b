import type { Stop } from '#shared/scope'
import type { AudioHost, MidiHost, PageEnv } from './env'
import { frame } from './frames'

function listen(target: EventTarget, events: readonly string[], run: () => void): Stop {
  const told = () => run()
  for (const event of events) target.addEventListener(event, told)
  return () => {
    for (const event of events) target.removeEventListener(event, told)
  }
}

/** The browser's own audio constructors and devices. */
export function browserAudio(): AudioHost {
  const devices = navigator.mediaDevices as MediaDevices | undefined
  return {
    newContext: (options) => new AudioContext(options),
    newMedia: (src) => new Audio(src),
    newWorklet: (context, name, options) => new AudioWorkletNode(context, name, options),
    ...(devices?.getUserMedia && { capture: (audio) => devices.getUserMedia({ audio }) }),
    ...(devices?.enumerateDevices && { outputs: () => devices.enumerateDevices() }),
    onOutputsChanged: (changed) => (devices ? listen(devices, ['devicechange'], changed) : () => {}),
  }
}

/** The browser's own MIDI ports. */
export const browserMidi: MidiHost = async () => {
  // Absent in some browsers, and outside a secure page.
  const ask = navigator.requestMIDIAccess as typeof navigator.requestMIDIAccess | undefined
  if (!ask) throw new Error('当前运行环境不支持 MIDI，请使用专业版桌面程序。')
  return ask.call(navigator, { sysex: true })
}

/** The browser's own clock, timers and frames. */
export const browserClock: Pick<PageEnv, 'now' | 'timer' | 'frame'> = {
  now: () => performance.now(),
  timer(ms, run) {
    const id = window.setTimeout(run, ms)
    return () => window.clearTimeout(id)
  },
  frame,
}

/** What of the surroundings the page's other subjects know best. */
export interface BrowserEnvParts {
  preferences: PageEnv['preferences']
  /** Whether the operator can see the window: the desktop side knows it better than the document. */
  visible: PageEnv['visible']
  onVisible: PageEnv['onVisible']
}

/** The browser's own clocks, timers and storage. */
export function browserEnv(parts: BrowserEnvParts): PageEnv {
  return {
    ...parts,
    ...browserClock,
    wallClock: () => Date.now(),
    idle(run, limitMs) {
      const id = requestIdleCallback(run, { timeout: limitMs })
      return () => cancelIdleCallback(id)
    },
    storage: {
      get: (key) => localStorage.getItem(key),
      set: (key, value) => localStorage.setItem(key, value),
    },
    focused: () => document.hasFocus(),
    onFocus: (changed) => listen(window, ['focus', 'blur'], changed),
  }
}
