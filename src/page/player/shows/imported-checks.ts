import { type AudioTrack, isAudioTrack, type Track } from '#shared/show/records'
import { isAudioImportCanceled } from '../../media/audio-errors'
import { applyChecked, failedCheck } from '../../media/card-checks'
import { createAudioImportSession } from '../../media/import/import-session'
import type { PlayerCore } from '../core/core'
import type { ImportedCheckOptions } from '../core/ops'
import type { CheckAnswer } from './check-answers'

const SPACING_MS = 150

/** Checks the cards of an imported show, all at once; one that should play overtakes the others. */
export function createImportedChecks(core: PlayerCore, answer: (result: CheckAnswer) => void) {
  const { env, desktop, audioChecks } = core
  /** Cards that were not checked yet. */
  const waiting = new Map<string, AudioTrack>()

  async function check(source: AudioTrack, options?: { importRequestId: string; signal: AbortSignal }) {
    try {
      const playable = await audioChecks.inspectPlayableAudio(source.src!, source, options)
      answer({ source, patch: (latest) => applyChecked(latest, playable) })
    } catch (error) {
      if (options?.signal.aborted || isAudioImportCanceled(error)) return
      answer({ source, patch: () => failedCheck(error) })
    }
    waiting.delete(source.id)
  }

  return {
    has: (id: string): boolean => waiting.has(id),

    /** The card as it waits for its check. */
    source: (id: string): AudioTrack | undefined => waiting.get(id),

    /** Somebody wants these cards now. */
    async ensure(ids: readonly string[]): Promise<void> {
      await Promise.all(ids.map((id) => waiting.get(id)).map((source) => source && check(source)))
    },

    async verifyRestoredTracks(
      tracks: readonly Track[],
      { transfer, onProgress, onUnconfirmed }: ImportedCheckOptions,
    ): Promise<void> {
      const cards = tracks.filter((card): card is AudioTrack => isAudioTrack(card) && card.src !== undefined)
      for (const card of cards) waiting.set(card.id, card)
      if (transfer.signal.aborted) return
      const session = createAudioImportSession({ desktop, env, phase: 'checking', publish() {} })
      const stop = transfer.onCancel(() => session.cancel())
      let done = 0
      let toldAt = env.now()
      onProgress(0, cards.length)
      try {
        await session.ready
        session.assertActive()
        const options = { importRequestId: session.requestId, signal: session.signal }
        await Promise.all(
          cards.map(async (card) => {
            await check(card, options)
            done += 1
            if (done < cards.length && env.now() - toldAt < SPACING_MS) return
            toldAt = env.now()
            onProgress(done, cards.length)
          }),
        )
      } catch (error) {
        if (!transfer.signal.aborted && !isAudioImportCanceled(error)) throw error
      } finally {
        // What is still waiting is checked when it should play.
        await session.finish().catch(async () => {
          onUnconfirmed()
          await session.finished
        })
        stop()
      }
    },
  }
}
