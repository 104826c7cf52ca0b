import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { ListChoice } from '../../controls/list-choice'
import { useGuards, usePlayer } from '../../player/use-player'
import { defaultName, t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { isLocked } from '../add-songs'
import { SongFile } from './song-file'
import type { InboxChoice } from './use-inbox'
import type { OneAction } from './use-one-action'

interface InboxProps {
  inbox: InboxChoice
  action: OneAction
}

/** What has arrived, until the operator has put it into a show or thrown it away. */
export function Inbox({ inbox, action: { busy } }: InboxProps) {
  const { songs } = usePlayer()
  const { items, selected, select } = inbox
  const extracting = useObservable(songs.state, (state) => (state?.extracting ?? 0) > 0)
  const isAll = selected.length === items.length
  return (
    <section className="song-inbox">
      <header>
        <h2>{t('收件箱')}</h2>
        <span className="soft">{t('{0} 首', [items.length])}</span>
        {items.length > 0 && (
          <Button
            look="quiet"
            dense
            disabled={busy}
            onClick={() => select(isAll ? [] : items.map(({ id }) => id))}
          >
            {t(isAll ? '取消全选' : '全选')}
          </Button>
        )}
      </header>
      {extracting && <p role="status">{t('正在提取视频音轨…')}</p>}
      {items.length === 0 ? (
        <p className="soft">{t('相册视频会自动提取音轨。收到后即可选择演出和分类。')}</p>
      ) : (
        <>
          <div className="song-files">
            {items.map(({ id, name, size }) => (
              <CheckBox
                key={id}
                aria-label={name}
                checked={selected.includes(id)}
                disabled={busy}
                onChange={(on) => select(on ? [...selected, id] : selected.filter((other) => other !== id))}
              >
                <SongFile name={name} size={size} />
              </CheckBox>
            ))}
          </div>
          <Destination {...inbox.destination} busy={busy} />
        </>
      )}
    </section>
  )
}

function Destination({
  projects,
  project,
  category,
  choose,
  busy,
}: InboxChoice['destination'] & { busy: boolean }) {
  const named = ({ id, name }: { id: string; name: string }) => ({ value: id, label: defaultName(name) })
  const shows = projects.map(named)
  const rooms = (project?.categories ?? []).map(named)
  return (
    <div className="song-destination">
      <ListChoice
        title="演出"
        value={project?.id ?? ''}
        options={project ? shows : [{ value: '', label: t('请选择演出') }, ...shows]}
        disabled={busy}
        onChoose={(projectId) => choose({ projectId, categoryId: null })}
      />
      <ListChoice
        title="音乐分类"
        value={category?.id ?? ''}
        options={rooms.length > 0 ? rooms : [{ value: '', label: t('未分类') }]}
        disabled={busy || !project}
        onChoose={(categoryId) => project && choose({ projectId: project.id, categoryId })}
      />
    </div>
  )
}

/** What is done with the selected songs. */
export function InboxActions({ inbox, action: { busy, run } }: InboxProps) {
  const player = usePlayer()
  const { songs } = player
  const locked = useGuards(() => isLocked(player))
  const { selected, destination } = inbox
  const { project, category } = destination
  const nothing = busy || locked || selected.length === 0
  return (
    <>
      {locked && !busy && <p className="soft">{t('演出锁定、跟随或导入期间，来歌会保留在收件箱。')}</p>}
      <Button
        look="primary"
        busy={busy}
        disabled={nothing || !project}
        onClick={() =>
          run(() => songs.addInboxSongs(selected, { projectId: project!.id, categoryId: category?.id }))
        }
      >
        {t(busy ? '处理中…' : '加入所选分类')}
      </Button>
      <Button
        disabled={nothing}
        title={t('从收件箱移除所选歌曲')}
        onClick={() => run(() => songs.remove(selected))}
      >
        {t('移除所选歌曲')}
      </Button>
    </>
  )
}
