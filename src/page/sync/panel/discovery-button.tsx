import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useProSync } from '../use-sync'

/** Switches the search for computers on, where somebody needs it next; gone once it runs. */
export function DiscoveryButton() {
  const { sync } = usePlayer()
  const { status, busy, networkBusy } = useProSync()
  if (status.discovery.enabled) return null
  return (
    <Button disabled={busy || networkBusy !== null} onClick={() => void sync.configure({ enabled: true })}>
      {t('开启局域网发现')}
    </Button>
  )
}
