import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'

/**
 * A whole library takes minutes, in which no card starts and the window doesn't close: whoever has left the page sees
 * why, and finds the way back to where it is cancelled.
 */
export function LoudnessAtWork() {
  useUiPreferences()
  const { trackAudio, ops } = usePlayer()
  const { progress, loudnessFeedback } = useObservable(trackAudio.state)
  if (loudnessFeedback?.state !== 'running') return null
  const { message } = loudnessFeedback
  return (
    <Button
      look="quiet"
      dense
      busy
      title={t(progress || message)}
      onClick={() => ops.openProSettings('loudness')}
    >
      {t(message)}
    </Button>
  )
}
