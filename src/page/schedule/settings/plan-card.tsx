import { memo, useRef } from 'react'
import type { ScheduleRule } from '#shared/schedule/records'
import type { Project } from '#shared/show/records'
import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { TextField } from '../../controls/field'
import { useInView } from '../../controls/use-in-view'
import { t } from '../../text/i18n'
import type { RulePatch } from '../edits'
import { DateExceptions } from './date-exceptions'
import { PlanOutlook } from './plan-outlook'
import { PlanTarget } from './plan-target'
import { PlanTimes } from './plan-times'
import type { Meetings } from './use-meetings'
import { usePlanEdits } from './use-plan-edits'

/** What each part of a plan's card gets. */
export interface PlanProps {
  rule: ScheduleRule
  locked: boolean
  edit: (patch: RulePatch) => void
}

interface PlanCardProps extends Pick<PlanProps, 'rule' | 'locked'> {
  projects: readonly Project[]
  checkedAt: number
  meets: Meetings | undefined
}

/** One plan. It is drawn anew when itself has changed, or a plan that it meets: others are typed in meanwhile. */
export const PlanCard = memo(function PlanCard(props: PlanCardProps) {
  const { rule, locked, projects, checkedAt, meets } = props
  const { edit, remove } = usePlanEdits(rule.id)
  const part = { rule, locked, edit }
  const card = useRef<HTMLFormElement>(null)
  const inView = useInView(card)
  return (
    // At each letter the browser looks through all fields of a form: without one, through those of all plans.
    <form
      ref={card}
      className="plan"
      data-enabled={rule.enabled}
      onSubmit={(event) => event.preventDefault()}
    >
      <header>
        <CheckBox
          aria-label={t('启用计划“{0}”', [rule.title])}
          checked={rule.enabled}
          disabled={locked}
          onChange={(enabled) => edit({ enabled })}
        >
          {null}
        </CheckBox>
        <TextField
          className="plan-title"
          aria-label={t('计划名称')}
          value={rule.title}
          disabled={locked}
          onChange={(title) => edit({ title })}
        />
        <Button
          look="quiet"
          icon="delete"
          label={t('删除计划“{0}”', [rule.title])}
          disabled={locked}
          onClick={remove}
        />
      </header>
      {inView && (
        <>
          <PlanTimes {...part} />
          <DateExceptions {...part} />
          <PlanTarget {...part} projects={projects} />
          <PlanOutlook rule={rule} projects={projects} checkedAt={checkedAt} meets={meets} />
        </>
      )}
    </form>
  )
})
