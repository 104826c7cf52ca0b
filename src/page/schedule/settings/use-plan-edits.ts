import { useMemo } from 'react'
import { usePlayer } from '../../player/use-player'
import { type RulePatch, withoutRule, withRule } from '../edits'

/** Changes one plan, out of all plans as they are at that moment. */
export function usePlanEdits(id: string) {
  const { schedule } = usePlayer()
  return useMemo(() => {
    const plans = () => schedule.plans.get().value
    return {
      edit: (patch: RulePatch) => schedule.change(withRule(plans(), id, patch)),
      remove: () => schedule.change(withoutRule(plans(), id)),
    }
  }, [schedule, id])
}
