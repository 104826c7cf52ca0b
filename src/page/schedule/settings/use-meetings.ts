import { useMemo, useRef } from 'react'
import type { ScheduleConflict } from '#shared/schedule/conflicts'
import type { ScheduleRule } from '#shared/schedule/records'
import { unlessSame } from '#shared/values'

/** The titles of the plans that each plan meets; null stands for its own next start. */
export type Meetings = readonly (string | null)[]

/** By plan. A plan whose meetings are the same keeps its list, and so isn't drawn again. */
export function useMeetings(
  rules: readonly ScheduleRule[],
  conflicts: readonly ScheduleConflict[],
): ReadonlyMap<string, Meetings> {
  const before = useRef<ReadonlyMap<string, Meetings>>(new Map())
  return useMemo(() => {
    const titles = new Map(rules.map(({ id, title }) => [id, title]))
    const found = new Map<string, (string | null)[]>()
    const meet = (id: string, title: string | null) => found.set(id, [...(found.get(id) ?? []), title])
    for (const { firstRuleId: first, secondRuleId: second } of conflicts) {
      meet(first, first === second ? null : titles.get(second)!)
      if (first !== second) meet(second, titles.get(first)!)
    }
    before.current = new Map(
      [...found].map(([id, list]) => [id, unlessSame(before.current.get(id) ?? [], list)]),
    )
    return before.current
  }, [rules, conflicts])
}
