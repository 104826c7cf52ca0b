import { request } from '#shared/bridge/kinds'

export const editingBridge = {
  ombrixDesktop: {
    getCueQuickPhrases: request<() => unknown>('cue-phrases:get'),
    saveCueQuickPhrases: request<(patch: unknown) => unknown>('cue-phrases:save'),
  },
}
