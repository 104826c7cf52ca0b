import type { NavigationTarget, RemoteNavigation } from '#shared/remote/records'
import { cueLabel } from '#shared/show/cards'
import type { ShowNavigationDecision } from '#shared/show/order/navigation'
import type { Player } from '../player/player'

/** What the phone's buttons will do: the very decisions of the operator's own. */
export function remoteNavigationPreview({ guards, library, ops }: Player): RemoteNavigation {
  const blocked = guards.remote('next', 'phone') !== null
  const show = library.activeProject()?.id

  function target(decision: ShowNavigationDecision): NavigationTarget {
    const { track, scope, reason, state } = decision
    const name = track ? cueLabel(track) : ''
    if (blocked || reason || (scope && scope.projectId !== show)) return { name, state: 'blocked' }
    return { name, state }
  }
  return {
    previous: target(ops.navigationDecision(-1, 'main')),
    next: target(ops.navigationDecision(1, 'main')),
  }
}
