import { useState } from 'react'
import type { SongInboxItem } from '#shared/songs/records'
import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { ListChoice } from '../../controls/list-choice'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { defaultName, t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { isLocked } from '../add-songs'
import { SongFile } from './song-file'
import type { OneAction } from './use-one-action'

const NONE: readonly SongInboxItem[] = []

/** What has arrived, until the operator has put it into a show or thrown it away. */
export function Inbox({ action }: { action: OneAction }) {
  const { songs } = usePlayer()
  const inbox = useObservable(songs.state, (state) => state?.inbox ?? NONE)
  const extracting = useObservable(songs.state, (state) => (state?.extracting ?? 0) > 0)
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const selected = inbox.filter(({ id }) => chosen.has(id)).map(({ id }) => id)
  const isAll = selected.length === inbox.length

  function toggle(id: string, on: boolean): void {
    const next = new Set(selected)
    if (on) next.add(id)
    else next.delete(id)
    setChosen(next)
  }
  return (
    <section className="song-inbox">
      <header>
        <h2>{t('收件箱')}</h2>
        <span className="soft">{t('{0} 首', [inbox.length])}</span>
        {inbox.length > 0 && (
          <Button
            look="quiet"
            dense
            disabled={action.busy}
            onClick={() => setChosen(new Set(isAll ? [] : inbox.map(({ id }) => id)))}
          >
            {t(isAll ? '取消全选' : '全选')}
          </Button>
        )}
      </header>
      {extracting && <p role="status">{t('正在提取视频音轨…')}</p>}
      {inbox.length === 0 ? (
        <p className="soft">{t('相册视频会自动提取音轨。收到后即可选择演出和分类。')}</p>
      ) : (
        <>
          <div className="song-files">
            {inbox.map(({ id, name, size }) => (
              <CheckBox
                key={id}
                aria-label={name}
                checked={chosen.has(id)}
                disabled={action.busy}
                onChange={(on) => toggle(id, on)}
              >
                <SongFile name={name} size={size} />
              </CheckBox>
            ))}
          </div>
          <Destination selected={selected} action={action} />
        </>
      )}
    </section>
  )
}

function Destination({ selected, action }: { selected: readonly string[]; action: OneAction }) {
  const player = usePlayer()
  const { songs, store } = player
  const projects = usePlayerState((state) => state.projects)
  const locked = useGuards(() => isLocked(player))
  const [projectId, setProjectId] = useState(() => store.get().activeProjectId)
  const [wantedCategory, setCategory] = useState(() => store.get().activeCategoryId)
  const project = projects.find(({ id }) => id === projectId)
  const categories = project?.categories ?? []
  const categoryId = (categories.find(({ id }) => id === wantedCategory) ?? categories[0])?.id
  const { busy } = action
  const nothing = busy || locked || selected.length === 0

  const shows = projects.map(({ id, name }) => ({ value: id, label: defaultName(name) }))
  const rooms = categories.map(({ id, name }) => ({ value: id, label: defaultName(name) }))
  return (
    <div className="song-add">
      <div className="song-destination">
        <ListChoice
          title="演出"
          value={project?.id ?? ''}
          options={project ? shows : [{ value: '', label: t('请选择演出') }, ...shows]}
          disabled={busy}
          onChoose={(id) => {
            setProjectId(id)
            setCategory(null)
          }}
        />
        <ListChoice
          title="音乐分类"
          value={categoryId ?? ''}
          options={rooms.length > 0 ? rooms : [{ value: '', label: t('未分类') }]}
          disabled={busy || !project}
          onChoose={setCategory}
        />
      </div>
      <div className="row">
        <Button
          look="primary"
          busy={busy}
          disabled={nothing || !project}
          onClick={() => action.run(() => songs.addInboxSongs(selected, { projectId, categoryId }))}
        >
          {t(busy ? '处理中…' : '加入所选分类')}
        </Button>
        <Button
          disabled={nothing}
          title={t('从收件箱移除所选歌曲')}
          onClick={() => action.run(() => songs.remove(selected))}
        >
          {t('移除所选歌曲')}
        </Button>
      </div>
      {locked && !busy && <p className="soft">{t('演出锁定、跟随或导入期间，来歌会保留在收件箱。')}</p>}
    </div>
  )
}
