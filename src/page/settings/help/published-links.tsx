import { useState } from 'react'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'

/** Opens what the makers have published, and says when that didn't work. */
export function usePublishedLinks() {
  const { online } = usePlayer()
  const [failed, setFailed] = useState(false)
  return {
    open(url: string): void {
      setFailed(false)
      online.openLink(url).catch(() => setFailed(true))
    },
    failure: failed && (
      <p className="told error" role="status">
        {t('链接未能打开，请稍后重试')}
      </p>
    ),
  }
}
