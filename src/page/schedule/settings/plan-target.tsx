import { useState } from 'react'
import type { ScheduleRule } from '#shared/schedule/records'
import { scheduleTrackSeconds } from '#shared/schedule/targets'
import { cueLabel } from '#shared/show/cards'
import { navigationAudioQueue } from '#shared/show/order/order'
import type { AudioTrack, Project } from '#shared/show/records'
import { ListChoice } from '../../controls/list-choice'
import { defaultName, t } from '../../text/i18n'
import { chooseTarget, firstCategory } from '../edits'
import type { PlanProps } from './plan-card'

const MODES = [
  { value: 'single', label: '单曲 · 播放指定曲目' },
  { value: 'sequence', label: '顺序 · 分类播放一次' },
  { value: 'loop', label: '循环 · 重复播放分类' },
] as const

const named = (none: string, list: readonly { readonly id: string; readonly name: string }[]) => [
  { value: '', label: t(none) },
  ...list.map(({ id, name }) => ({ value: id, label: defaultName(name) })),
]

/** What the plan plays. */
export function PlanTarget({ rule, locked, edit, projects }: PlanProps & { projects: readonly Project[] }) {
  const project = projects.find(({ id }) => id === rule.projectId)
  const category = project?.categories.find(({ id }) => id === rule.categoryId)
  return (
    <>
      <div className="plan-fields">
        <ListChoice
          title="演出"
          name="计划目标演出"
          value={project?.id ?? ''}
          options={named('请选择演出', projects)}
          disabled={locked}
          onChoose={(id) => {
            const next = projects.find((other) => other.id === id)
            edit(chooseTarget(next, firstCategory(next), rule.mode))
          }}
        />
        <ListChoice
          title="音乐分类"
          name="计划目标分类"
          value={category?.id ?? ''}
          options={named('请选择音乐分类', project?.categories ?? [])}
          disabled={locked || !project}
          onChoose={(categoryId) => edit(chooseTarget(project, categoryId, rule.mode))}
        />
        <ListChoice
          title="播放模式"
          name="计划播放模式"
          value={rule.mode}
          options={MODES.map(({ value, label }) => ({ value, label: t(label) }))}
          disabled={locked}
          onChoose={(mode) => edit(chooseTarget(project, rule.categoryId, mode))}
        />
      </div>
      {rule.mode === 'single' && (
        <CardChoice
          rule={rule}
          cards={project && category ? navigationAudioQueue(project, category.id) : []}
          disabled={locked || !category}
          onChoose={(trackId) => edit({ trackId })}
        />
      )}
    </>
  )
}

interface CardChoiceProps {
  rule: ScheduleRule
  cards: readonly AudioTrack[]
  disabled: boolean
  onChoose: (trackId: string) => void
}

/** The list is filled when a hand comes to it: a category may hold thousands of cards, and there are many plans. */
function CardChoice({ rule, cards, disabled, onChoose }: CardChoiceProps) {
  const [filled, setFilled] = useState(false)
  const fill = () => setFilled(true)
  const chosen = cards.find(({ id }) => id === rule.trackId)
  const shown = filled ? cards : chosen ? [chosen] : []
  const options = shown.map((card) => {
    const plays = scheduleTrackSeconds(card) !== null
    return {
      value: card.id,
      label: plays ? cueLabel(card) : `${cueLabel(card)} · ${t('不可播放')}`,
      disabled: !plays,
    }
  })
  return (
    <ListChoice
      title="曲目"
      name="计划目标曲目"
      value={chosen?.id ?? ''}
      options={chosen ? options : [{ value: '', label: t('请选择可播放曲目') }, ...options]}
      disabled={disabled}
      onPointerDown={fill}
      onFocus={fill}
      onChoose={onChoose}
    />
  )
}
