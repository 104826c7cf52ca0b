import { useId, useState } from 'react'
import type { Project } from '#shared/show/records'
import { StatusDot } from '../../controls/badge'
import { Radio } from '../../controls/choice'
import type { FirstFocus } from '../../controls/surfaces/dialog-focus'
import { FormDialog } from '../../controls/surfaces/form-dialog'
import { MARK, marked } from '../../marks'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { defaultName, t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { type OpenStandbyRequest, standbyChoices } from '../standby'
import './standby-dialog.css'

/** Chooses the standby room in which a show goes on after some cards; for shows with several rooms. */
export function StandbyDestinationDialog() {
  useUiPreferences()
  const open = useObservable(usePlayer().editing.standby)
  const project = usePlayerState(({ projects }) => projects.find(({ id }) => id === open?.request.projectId))
  return open && <Choice open={open} project={project} />
}

const chosenFirst: FirstFocus = (box) => box.querySelector<HTMLElement>('input:checked') ?? box

function Choice({ open, project }: { open: OpenStandbyRequest; project: Project | undefined }) {
  const { editing, ops } = usePlayer()
  const { request, error } = open
  const locked = useGuards((guards) => guards.edits())
  const [chosen, setChosen] = useState(request.initialCategoryId)
  const name = useId()
  const rooms = project ? standbyChoices(project) : []
  const isValid = chosen === null || rooms.some(({ id }) => id === chosen)
  const entry = (room: string | null) => ({
    name,
    checked: chosen === room,
    onChoose: () => setChosen(room),
  })
  return (
    <FormDialog
      {...marked(MARK.standbyDestinationDialog)}
      eyebrow={t('播放结束后')}
      title={t('选择候场分类')}
      confirm={t('保存')}
      disabled={locked || !isValid}
      error={error}
      firstFocus={chosenFirst}
      onConfirm={() => isValid && ops.commitStandbyTarget(request, chosen ?? null)}
      onClose={() => editing.standby.set(null)}
    >
      <p className="soft">{t('应用于已选 {0} 首音乐', [request.trackIds.length])}</p>
      <fieldset className="rooms" disabled={locked}>
        <legend className="spoken">{t('选择候场分类')}</legend>
        <Radio {...entry(null)}>{t('不跳转候场')}</Radio>
        {rooms.map(({ id, color, name, trackCount }) => (
          <Radio key={id} {...entry(id)}>
            <span className="row">
              <StatusDot colour={color} />
              <span className="cut">{defaultName(name)}</span>
            </span>
            <small className="note">
              {trackCount > 0 ? t('{0} 首音乐', [trackCount]) : t('暂无音乐，添加后可自动播放')}
            </small>
          </Radio>
        ))}
      </fieldset>
    </FormDialog>
  )
}
