import type { PlayableAudio } from '#shared/media/compatibility'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import { afterProjectPaint } from '../after-paint'
import { isAudioImportCanceled, isUnconfirmedAudioError } from '../audio-errors'
import { applyChecked, failedCheck } from '../card-checks'
import type { PreparationProgress } from '../playable-audio'
import { createAudioImportFeedback } from './import-feedback'
import type { ImportHost } from './import-host'
import { checked, checksBegan, checksEnded } from './import-progress'
import type { Importing, ImportRun } from './import-run'

/** A new card, and how the desktop side's timing log names its file. */
export interface CardToCheck {
  readonly card: AudioTrack & { readonly src: string }
  readonly diagnosticId?: string | undefined
}

/** Asks for all the checks at once; the queue behind them runs a few at a time. */
export async function checkCards(
  { host }: Importing,
  run: ImportRun,
  cards: readonly CardToCheck[],
): Promise<void> {
  if (cards.length === 0) return
  // The operator sees the cards arrive, and the page is free in between.
  await afterProjectPaint(host.env)
  run.counts = checksBegan(run.counts, cards.length)
  run.show({ phase: 'checking' })
  const feedback = createAudioImportFeedback(
    host.env,
    cards.map(({ card }) => card),
    ({ done, activeFiles }) => {
      run.counts = checked(run.counts, done)
      run.show({ phase: 'checking', activeFiles })
    },
  )
  try {
    await Promise.all(
      cards.map(async (entry) => {
        const { id } = entry.card
        await prepareImportedTrack(host, run, entry, (progress) => feedback.update(id, progress))
        feedback.finish(id)
      }),
    )
  } finally {
    feedback.dispose()
    run.counts = checksEnded(run.counts, cards.length)
  }
}

/** Proves that a card plays, and makes it ready; else the card says why not. */
async function prepareImportedTrack(
  host: ImportHost,
  { session, failures }: ImportRun,
  { card, diagnosticId }: CardToCheck,
  onProgress: (progress: PreparationProgress) => void,
): Promise<void> {
  const { requestId: importRequestId, signal } = session
  let requestId = ''
  const record = (status: 'ok' | 'failed') => {
    if (!requestId) return
    const entry = { requestId, importRequestId, phase: 'ui_publish', status }
    host.desktop?.ombrixDesktop.recordAudioImportDiagnostic(entry).catch(() => {})
  }
  try {
    const playable = await host.checks.inspectPlayableAudio(card.src, null, {
      diagnosticId,
      importRequestId,
      signal,
      onProgress(progress) {
        requestId = progress.requestId
        onProgress(progress)
      },
    })
    session.assertActive()
    host.patchTrack(card.id, applyChecked(card, playable))
    mendCards(host, card, playable)
    record('ok')
    const { selection, activeProjectId, projects } = host.state()
    if (selection.primaryId === card.id) {
      const open = projects.find(({ id }) => id === activeProjectId)
      const latest = open?.tracks.find(({ id }) => id === card.id)
      if (latest) host.prepareDeck(latest)
    }
    if (!playable.waveform) {
      const waveform = await host.waveforms
        .extractWaveform(playable.src, undefined, playable.duration)
        .catch(() => [])
      host.patchTrack(card.id, { waveform })
    }
  } catch (error) {
    if (isAudioImportCanceled(error) || signal.aborted) {
      host.patchTrack(card.id, { status: 'checking', error: '导入已取消，可点击播放重新检查' })
      return
    }
    const failure = failedCheck(error)
    host.patchTrack(card.id, failure)
    record('failed')
    if (!isUnconfirmedAudioError(error)) failures.push({ fileName: card.fileName, message: failure.error })
  }
}

/** Cards that had lost this very file, or had it damaged, play again with all their cue points. */
function mendCards(host: ImportHost, { mediaId }: AudioTrack, playable: PlayableAudio): void {
  const mended = [mediaId, playable.mediaId].filter((id) => id !== undefined)
  for (const track of host.state().projects.flatMap(({ tracks }) => tracks)) {
    if (!isAudioTrack(track) || track.status !== 'error' || !mended.includes(track.mediaId ?? '')) continue
    host.patchTrack(track.id, applyChecked(track, playable))
  }
}
