/*
 * Turns the player's commands into diagnostic records. One listener hears each command and writes
 * at most one record, chosen by the command's kind, and the caller ends the listening with the
 * Stop it gets back.
 */
import type { Stop } from '#shared/scope'
import type { Command, Moments } from '../player/core/moments'
import { recordPlaybackDiagnostic } from './diagnostics'

/** Records who took over what played, and how. */
export const recordCommands = ({ moments }: { moments: Pick<Moments, 'on'> }): Stop =>
  moments.on('command', record)

function record(command: Command): void {
  const { by, cards } = command
  // Undefined for a command without cards; the record is written all the same.
  const trackId = cards[0]?.id
  if (command.kind === 'start') {
    const reason = command.restart ? 'restart' : 'resume'
    // Only these three origins keep their own name; a start by whatever else is recorded as
    // 'command'.
    const source = ['sequence', 'timecode', 'schedule'].includes(by) ? by : 'command'
    recordPlaybackDiagnostic('transport.play-request', { trackId, source, reason })
  } else if (command.kind === 'group') {
    recordPlaybackDiagnostic('transport.group-play-request', { reason: 'restart', source: 'selection' })
  } else if (command.kind === 'seek') {
    recordPlaybackDiagnostic('transport.seek-request', { trackId, position: command.position })
  } else if (command.kind === 'stop') {
    recordPlaybackDiagnostic('transport.stop-request', { reason: command.mode, count: cards.length })
  } else if (command.kind === 'stop all' && command.fade === 0) {
    // One that fades is recorded as the stop of its cards.
    recordPlaybackDiagnostic('transport.stop-all', { source: 'command' })
  }
}
