import type { ScheduleRule } from '#shared/schedule/records'
import { type Hands, someCard } from './hand'

/** A plan that soon comes due. */
export const PLANS: Hands = {
  plan: (seat, chance) => {
    const { player } = seat
    const { pick, from } = chance
    const due = new Date(player.env.wallClock() + from(1500, 9000))
    const isCard = pick([true, false])
    const rule: ScheduleRule = {
      id: `plan-${player.env.now()}`,
      title: '',
      enabled: true,
      weekdays: [],
      date: '',
      repeat: 'daily',
      time: due.toTimeString().slice(0, 8),
      projectId: player.store.get().activeProjectId,
      trackId: isCard ? someCard(seat, chance).id : '',
      categoryId: isCard ? '' : 'songs',
      mode: isCard ? 'single' : pick(['sequence', 'loop']),
      priority: pick([3, 5]),
      conflict: pick(['replace', 'skip']),
    }
    player.schedule.change({ enabled: true, rules: [rule] })
  },
}
