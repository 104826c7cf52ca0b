import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useProSync } from '../use-sync'

interface DiscoveryOffProps {
  /** It is what the operator needs next: a button switches it on. */
  offers: boolean
  /** A source text. */
  children: string
}

/** Says what can't be seen while the search for computers is off. */
export function DiscoveryOff({ offers, children }: DiscoveryOffProps) {
  const { sync } = usePlayer()
  const { busy, networkBusy } = useProSync()
  return (
    <>
      <p className="note">{t(children)}</p>
      {offers && (
        <Button
          disabled={busy || networkBusy !== null}
          onClick={() => void sync.configure({ enabled: true })}
        >
          {t('开启局域网发现')}
        </Button>
      )}
    </>
  )
}
