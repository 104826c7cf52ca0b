import type { Observable } from '#shared/observable'
import type { ScheduleSettings } from '#shared/schedule/records'
import { scheduleTarget } from '#shared/schedule/targets'
import { canBePlanned, isForMain } from '../player/order/scheduled-run'
import type { Player } from '../player/player'
import type { SettingsState } from '../settings/stored-settings'

/** The second one stands in when the first can't be played. */
const CARDS_OF_A_PLAN = 2

/** What plans start first is checked before everything else: after a start of the player a plan may be due at once. */
export function checkPlannedCards(
  player: Player,
  settings: Observable<SettingsState<ScheduleSettings>>,
): void {
  const { store, ops, scope } = player
  const look = () => {
    const { value, known } = settings.get()
    const { restore, projects } = store.get()
    if (!known || !value.enabled || restore !== 'done') return
    const first = value.rules
      .filter(({ enabled }) => enabled)
      .flatMap((rule) => {
        const tracks = scheduleTarget(rule, projects)?.tracks ?? []
        const candidates = tracks.filter(
          (track) => isForMain(store.get(), track) && canBePlanned(player, track),
        )
        return candidates.slice(0, CARDS_OF_A_PLAN)
      })
    const waiting = [...new Set(first.map(({ id }) => id))].filter(ops.isRestoredResourcePending)
    if (waiting.length > 0) void ops.prepareRestoredTracks(waiting)
  }
  scope.add(settings.subscribe(look))
  store.watch((state) => state.restore, look)
  store.watch((state) => state.monitorSettingsReady, look)
}
