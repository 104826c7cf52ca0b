import { request } from '#shared/bridge/kinds'
import type { CueQuickPhrasesPatch, CueQuickPhrasesResult, CueQuickPhrasesState } from './quick-phrases'

export const editingBridge = {
  ombrixDesktop: {
    /** Rejects when there is a library that can't be read. */
    getCueQuickPhrases: request<() => CueQuickPhrasesState>('cue-phrases:get'),
    saveCueQuickPhrases: request<(patch: CueQuickPhrasesPatch) => CueQuickPhrasesResult>('cue-phrases:save'),
  },
}
