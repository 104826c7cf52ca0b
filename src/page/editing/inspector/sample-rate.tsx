import { useEffect, useReducer } from 'react'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'

/** The sample rate of a card's file; nothing while it is unknown. */
export function TrackSampleRate({ mediaId }: { mediaId: string | undefined }) {
  const { sampleRates } = usePlayer().editing
  const [, redraw] = useReducer((times: number) => times + 1, 0)
  useEffect(() => sampleRates.want(mediaId, redraw), [sampleRates, mediaId])
  const rate = sampleRates.get(mediaId)
  return rate && <span title={t('音频文件采样率')}>{rate / 1000} kHz</span>
}
