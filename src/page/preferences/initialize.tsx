import { useLayoutEffect } from 'react'
import { restoreUiPreferences } from './store'

/** Draws nothing: restores the operator's preferences before the first paint of what stands around it. */
export function InitializeUiPreferences() {
  useLayoutEffect(() => {
    restoreUiPreferences()
  }, [])
  return null
}
