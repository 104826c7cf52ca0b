import type { PersistedState } from '#shared/show/records'
import type { CloseFlushResult } from '#shared/windows/bridge'
import { type Answers, createJoinedBridge, type JoinedBridge } from '../bridge/joined'

export interface TestDesktop extends JoinedBridge {
  /** What the library file holds. */
  saved: PersistedState | null
  /** Every library that was written, the newest last. */
  readonly writes: PersistedState[]
  /** From now on it takes every request and answers none. */
  fallSilent(): void
  /** The operator closes the window: what the page answers. */
  close(): Promise<CloseFlushResult>
}

/** A desktop half with a library file, and with every other file that a card may name in its store. */
export function createTestDesktop(
  saved: PersistedState | null,
  answers: Answers = {},
  platform = 'linux',
): TestDesktop {
  const writes: PersistedState[] = []
  let closed = (_result: CloseFlushResult) => {}
  const all: Answers = {
    'ombrixDesktop.loadState': () => ({ version: 1, data: desktop.saved, updatedAt: null }),
    'ombrixDesktop.saveState': (library) => {
      desktop.saved = library
      writes.push(library)
      return { ok: true, updatedAt: '' }
    },
    'ombrixDesktop.getMediaUrl': (mediaId) => `/media/${mediaId}`,
    'ombrixDesktop.inspectAudioAsset': () => ({
      ok: true,
      asset: {
        duration: 180,
        formatLabel: 'WAV',
        waveform: new Array(512).fill(0.5),
        cacheHit: true,
        needsPreparation: false,
        needsSeekIndex: false,
      },
    }),
    'ombrixDesktop.confirmProjectStorageStartup': () => ({ ok: true }),
    'ombrixDesktop.setAudioPlaybackActive': () => ({ ok: true }),
    'ombrixDesktop.recordPlaybackDiagnostics': () => ({}),
    'ombrixDesktop.setPreventSleep': (active) => ({ active }),
    'ombrixDesktop.garbageCollectMedia': () => ({ busy: false, removed: 0, pending: 0 }),
    'ombrixDesktop.getCachedAudioWaveform': () => null,
    'ombrixDesktop.getAudioWaveform': () => null,
    'ombrixDesktop.getWaveformDetail': () => null,
    'ombrixProSettings.get': () => null,
    'ombrixProSettings.set': () => ({ ok: true }),
    'relays.closeFlushed': (_id, result) => closed(result),
    ...answers,
  }
  const joined = createJoinedBridge(all, { platform })
  const fallSilent = () => {
    const never = () => new Promise<never>(() => {})
    joined.answer(Object.fromEntries(Object.keys(all).map((name) => [name, never])))
  }
  const close = () =>
    new Promise<CloseFlushResult>((resolve) => {
      closed = resolve
      joined.emit('relays.closeFlush', 'close-request')
    })
  const desktop = Object.assign(joined, { saved, writes, close, fallSilent })
  return desktop
}
