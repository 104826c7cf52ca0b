/*
 * Makes one phrase store in the project folder and serves reading and saving from it. Its write
 * queue is handed over for the closing, so saves under way are known there.
 */
import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { createCueQuickPhraseStore } from './quick-phrases'

/** Keeps what the operator has for writing text cards. */
export function editingSubject({ folders, storage, log }: DesktopContext): Subject {
  const phrases = createCueQuickPhraseStore({ folder: folders.project, storage, log })
  return {
    operations: {
      'ombrixDesktop.getCueQuickPhrases': () => phrases.get(),
      'ombrixDesktop.saveCueQuickPhrases': (_, patch) => phrases.save(patch),
    },
    closing: { queues: [phrases.writes] },
  }
}
