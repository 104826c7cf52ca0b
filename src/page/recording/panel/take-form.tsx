import { TextField } from '../../controls/field'
import { ListChoice } from '../../controls/list-choice'
import { Slider } from '../../controls/slider'
import { usePlayerState } from '../../player/use-player'
import { defaultName, t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import type { Destination } from '../add-card'
import { safeRecordingGain } from '../gain'
import type { Studio } from '../studio'

const LOWEST_GAIN = -24
const MAX_NAME = 72

/** Where the card goes: what was chosen as long as it exists, else what is in view. */
export function useDestination(studio: Studio): Destination | null {
  const chosen = useObservable(studio.state, ({ destination }) => destination)
  const projects = usePlayerState((state) => state.projects)
  const activeProjectId = usePlayerState((state) => state.activeProjectId)
  const activeCategoryId = usePlayerState((state) => state.activeCategoryId)
  const find = (id: string | undefined) => projects.find((project) => project.id === id)
  const project = find(chosen?.projectId) ?? find(activeProjectId) ?? projects[0]
  if (!project) return null
  const wanted = chosen ? chosen.categoryId : activeCategoryId
  const category = project.categories.find(({ id }) => id === wanted) ?? project.categories[0]
  return { projectId: project.id, categoryId: category?.id ?? '' }
}

/** Level, name and place of the card that the take becomes. */
export function TakeForm({ studio, destination }: { studio: Studio; destination: Destination | null }) {
  const { gainDb, title } = useObservable(studio.state, ({ edit }) => edit)
  const peak = useObservable(studio.state, ({ take }) => take?.peak ?? 0)
  const editable = useObservable(studio.state, () => studio.canEdit())
  const projects = usePlayerState((state) => state.projects)
  const most = safeRecordingGain(peak)
  const categories = projects.find(({ id }) => id === destination?.projectId)?.categories ?? []
  const rooms = categories.length > 0 ? categories : [{ id: '', name: t('未分类') }]
  const named = ({ id, name }: { id: string; name: string }) => ({ value: id, label: defaultName(name) })
  return (
    <div className="take-form">
      <label className="take-gain">
        <span>{t('增益')}</span>
        <Slider
          value={gainDb}
          min={Math.min(LOWEST_GAIN, most)}
          max={most}
          step={0.1}
          disabled={!editable}
          onChange={(value) => studio.change({ gainDb: value })}
        />
        <output className="figure">
          {gainDb > 0 && '+'}
          {gainDb.toFixed(1)} dB
        </output>
      </label>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the TextField */}
      <label className="list-choice">
        <span>{t('录音名称')}</span>
        <TextField
          value={title}
          maxLength={MAX_NAME}
          disabled={!editable}
          onChange={(value) => studio.change({ title: value })}
        />
      </label>
      <ListChoice
        title="目标演出"
        value={destination?.projectId ?? ''}
        options={projects.map(named)}
        disabled={!editable}
        onChoose={(projectId) => studio.choose({ destination: { projectId, categoryId: '' } })}
      />
      <ListChoice
        title="目标分类"
        value={destination?.categoryId ?? ''}
        options={rooms.map(named)}
        disabled={!editable}
        onChoose={(categoryId) =>
          destination && studio.choose({ destination: { ...destination, categoryId } })
        }
      />
    </div>
  )
}
