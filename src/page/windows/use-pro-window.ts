import { useEffect, useRef, useState } from 'react'
import { openProWindow, type ProWindowView } from './pro-window'

/** A further window that a component draws into while it has one. Both go together. */
export function useProWindow() {
  const [view, setView] = useState<ProWindowView | null>(null)
  /** The last attempt to open it. */
  const [failed, setFailed] = useState(false)
  const opening = useRef(false)
  const gone = useRef(false)
  useEffect(() => () => view?.dispose(), [view])
  useEffect(() => {
    gone.current = false
    return () => {
      gone.current = true
    }
  }, [])

  /** Null when the platform refuses, and when there is nobody to draw any more. */
  async function open(...wanted: Parameters<typeof openProWindow>): Promise<ProWindowView | null> {
    if (opening.current) return null
    opening.current = true
    const opened = await openProWindow(...wanted)
    opening.current = false
    if (gone.current) {
      opened?.dispose()
      return null
    }
    setFailed(!opened)
    setView(opened)
    return opened
  }

  return { view, failed, open, close: () => setView(null) }
}
