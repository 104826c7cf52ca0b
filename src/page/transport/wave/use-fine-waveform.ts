import { useEffect, useState } from 'react'
import type { WaveformDetail } from '#shared/media/waveform-detail'
import { usePlayer } from '../../player/use-player'

const BUILD_AFTER_MS = 1000

/**
 * The finest levels of a file, for the lens and for zooming. What is stored is fetched at once; what has
 * to be computed waits for a quiet moment.
 */
export function useFineWaveform(mediaId: string | undefined, quiet: boolean): WaveformDetail | undefined {
  const { desktop } = usePlayer()
  const [known, setKnown] = useState<{ mediaId: string; detail: WaveformDetail } | null>(null)
  const has = known?.mediaId === mediaId

  useEffect(() => {
    const read = desktop?.ombrixDesktop.getFineWaveformDetail
    if (!mediaId || !read || has) return
    let current = true
    let timer = 0
    const fetch = async (allowBuild: boolean) => {
      const detail = await read(mediaId, { allowBuild }).catch(() => null)
      if (current && detail) setKnown({ mediaId, detail })
      return detail
    }
    void fetch(false).then((detail) => {
      if (current && !detail && quiet) timer = window.setTimeout(() => void fetch(true), BUILD_AFTER_MS)
    })
    return () => {
      current = false
      window.clearTimeout(timer)
    }
  }, [desktop, mediaId, quiet, has])

  return has ? known?.detail : undefined
}
