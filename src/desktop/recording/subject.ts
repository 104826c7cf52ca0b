import { spawn } from 'node:child_process'
import { join } from 'node:path'
import type { DesktopContext } from '../context'
import { queueMediaImport } from '../media/import/import-paths'
import { inSession } from '../media/import/operations'
import { createAudioImportReporter } from '../media/import/progress'
import type { Subject } from '../subject'
import { OWN_GROUP } from '../system/own-group'
import { commandOf, ownProgram, sideProgram } from '../system/side-programs'
import { ask } from '../system/system-programs'
import { readOutputs } from './recorder-program'
import { RecordingCard } from './recording-card'
import { canHearOutputs, recordingRefusal } from './support'
import { windowsCaptureMode } from './windows/capture-mode'
import { RecordingGuard } from './windows/guard'

const ANSWER = { limitMs: 5_000, largestOutput: 65_536 }

/** Records what the computer plays, and keeps each take until the operator has decided about it. */
export function recordingSubject(context: DesktopContext): Subject {
  const { host, log, media, emit, folders } = context
  const { platform, systemRelease } = host.info
  const program = sideProgram(context, 'ombrix-record')
  const onWindows = platform === 'win32'
  const windowsMode = (uid: string) => (onWindows ? windowsCaptureMode(systemRelease, uid) : undefined)

  const card = new RecordingCard({
    root: join(folders.user, 'recording-drafts'),
    unsupported: () => {
      const isOurs = program === ownProgram(context, 'ombrix-record')
      return recordingRefusal(host.info, !isOurs || canHearOutputs(platform))
    },
    listDevices: async () => readOutputs(await ask(...commandOf(program, ['--devices']), ANSWER)),
    launch: (path, uid, guarded) => {
      // Windows leaves out a program and its children, but not surely theirs: it is told the browser, not us.
      const leftOut = guarded ? '0' : String(host.soundParent() ?? process.pid)
      const command = commandOf(program, ['--record', path, uid, ...(onWindows ? [leftOut] : [])])
      return spawn(...command, { stdio: 'pipe', ...OWN_GROUP })
    },
    ...(onWindows && { guard: (begin) => guard.start(begin) }),
    notify: (status) => emit('ombrixRecording.onStatus', status),
    log,
    deviceOptions: () => ({ windowsMode: windowsMode('') }),
  })
  const guard = new RecordingGuard({
    isPlaying: media.sounding.get,
    notify: (active) => emit('relays.recordingGuard', active),
    finalize: () => card.finalize(true),
  })
  media.sounding.subscribe(() => {
    if (media.sounding.get()) void guard.beforePlayback()
  })
  media.busy.push(() => card.hasPendingCapture)
  media.unstored.push((id) => card.resolveMedia(id))

  return {
    operations: {
      'ombrixRecording.devices': () => card.devices(),
      'ombrixRecording.start': (_, uid) =>
        windowsMode(uid) === 'endpoint'
          ? guard.start((release) => card.start(uid, release))
          : card.start(uid),
      'ombrixRecording.stop': (_, id) => card.stop(id),
      'ombrixRecording.discard': (_, id) => card.discard(id),
      'ombrixRecording.exportTake': (_, id, edit, { importRequestId }) =>
        inSession(media, importRequestId, (signal) =>
          card.exportThrough(id, edit, signal, (path) => {
            const report = createAudioImportReporter(
              (progress) => emit('ombrixDesktop.onAudioImportProgress', progress),
              importRequestId,
            )
            return queueMediaImport(media.tools, [path], report, { signal, importRequestId, ours: true })
          }),
        ),
      'relays.beforePlayback': () => guard.beforePlayback(),
    },
    pageEndings: [
      {
        on: ['closed', 'documentStart', 'pageGone'],
        run: () => card.finalize(),
        failure: '停止录音失败',
      },
    ],
    closing: { endings: [() => card.finalize()] },
    quit: {
      holds: [{ busy: () => card.capturing, finish: () => card.finalize(), failure: '停止录音失败' }],
    },
  }
}
