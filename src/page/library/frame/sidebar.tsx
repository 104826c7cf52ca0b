import { type CSSProperties, type DragEvent, memo, type ReactNode, useMemo, useRef, useState } from 'react'
import type { Placement } from '#shared/show/cells/list-order'
import { type Category, isAudioTrack, type Project, type ShowView, type Track } from '#shared/show/records'
import { isRecord } from '#shared/values'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import '../../controls/place.css'
import { useUiPreferences } from '../../preferences/store'
import { defaultName, t } from '../../text/i18n'
import { TRACKS_DRAG } from '../gestures/drag-types'
import './sidebar.css'

/** Drags of shows and categories; their values are for others to see, the sidebar remembers what it drags. */
const ORDER_DRAG = 'application/x-ombrix-order'

type PlaceKind = 'project' | 'category'
type DialogKind<Item> = (kind: 'create' | 'rename' | 'delete', item?: Item) => void

interface SidebarProps {
  projects: readonly Project[]
  activeProjectId: string
  activeCategoryId: ShowView
  /** Of the open show. */
  categories: readonly Category[]
  tracks: readonly Track[]
  playingIds?: readonly string[]
  showLocked: boolean
  onChooseProject: (id: string) => void
  onChooseCategory: (id: ShowView) => void
  onProjectDialog?: DialogKind<Project> | undefined
  onCategoryDialog?: DialogKind<Category> | undefined
  onReorderProject?: ((id: string, targetId: string, placement: Placement) => void) | undefined
  onReorderCategory?: ((id: string, targetId: string, placement: Placement) => void) | undefined
  onDropTracks?:
    | ((fromShow: string, ids: readonly string[], toShow: string, to: ShowView, copy: boolean) => void)
    | undefined
  /** Files from the system; folders among them become categories. */
  onDropCategoryFiles?: ((event: DragEvent) => void) | undefined
  onOpenSettings: () => void
}

/** The first character of a name, whole, for shows that are seen from afar. */
export function projectMonogram(name: string): string {
  const [first = '·'] = name.trim()
  return first.toUpperCase()
}

/** Where music sounds that the library doesn't show. */
export function playbackLocations(
  projects: readonly Project[],
  playingIds: readonly string[],
  activeProjectId: string,
  activeCategoryId: ShowView,
): { projects: ReadonlySet<string>; categories: ReadonlySet<string> } {
  const playing = new Set(playingIds)
  const places = { projects: new Set<string>(), categories: new Set<string>() }
  if (playing.size === 0) return places
  for (const { id, tracks } of projects) {
    for (const track of tracks) {
      if (!playing.has(track.id) || !isAudioTrack(track)) continue
      const here = id === activeProjectId
      if (here && (activeCategoryId === null || track.categoryId === activeCategoryId)) continue
      places.projects.add(id)
      if (here) places.categories.add(track.categoryId)
    }
  }
  return places
}

interface Count {
  music: number
  failed: number
}

const NONE: Count = { music: 0, failed: 0 }

function countMusic(tracks: readonly Track[], keyOf: (track: Track) => string): ReadonlyMap<string, Count> {
  const counts = new Map<string, Count>()
  for (const track of tracks) {
    if (!isAudioTrack(track)) continue
    const { music, failed } = counts.get(keyOf(track)) ?? NONE
    counts.set(keyOf(track), { music: music + 1, failed: failed + (track.status === 'error' ? 1 : 0) })
  }
  return counts
}

const dialogsOf = <Item,>(open: DialogKind<Item> | undefined, item: Item) =>
  open && { rename: () => open('rename', item), remove: () => open('delete', item) }

/** Shows, the categories of the open one, and the way into the function menu. */
export const Sidebar = memo(function Sidebar(props: SidebarProps) {
  const { projects, activeProjectId, activeCategoryId, categories, tracks, showLocked } = props
  const { playingIds = [], onProjectDialog, onCategoryDialog } = props
  useUiPreferences()
  const sounding = useMemo(
    () => playbackLocations(projects, playingIds, activeProjectId, activeCategoryId),
    [projects, playingIds, activeProjectId, activeCategoryId],
  )
  const shows = useMemo(
    () => projects.map((project) => countMusic(project.tracks, () => '').get('') ?? NONE),
    [projects],
  )
  const rooms = useMemo(() => countMusic(tracks, (track) => track.categoryId), [tracks])
  const total = [...rooms.values()].reduce((sum, { music }) => sum + music, 0)
  const drops = useSidebarDrops(props)

  return (
    <>
      <div className="panel-scroll">
        <Heading label={t('演出项目')} add={t('新建演出项目')} locked={showLocked} onAdd={onProjectDialog} />
        {projects.map((project, at) => {
          const name = defaultName(project.name)
          const { music, failed } = shows[at]!
          return (
            <Place
              key={project.id}
              name={project.name}
              title={name}
              tall
              current={project.id === activeProjectId}
              sounding={sounding.projects.has(project.id)}
              drop={drops('project', project.id)}
              dialogs={showLocked ? undefined : dialogsOf(onProjectDialog, project)}
              onChoose={() => props.onChooseProject(project.id)}
            >
              <span className="monogram">{projectMonogram(name)}</span>
              <span className="show-name">
                <span>
                  <span className="cut">{name}</span>
                  <Failed count={failed} />
                </span>
                <small>{t('{0} 首音乐 · {1} 个分类', [music, project.categories.length])}</small>
              </span>
            </Place>
          )
        })}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it only takes what is dropped */}
        <div onDrop={props.onDropCategoryFiles}>
          <Heading
            label={t('音乐分类')}
            add={t('新建音乐分类')}
            locked={showLocked}
            onAdd={onCategoryDialog}
          />
          <Place name="" current={activeCategoryId === null} onChoose={() => props.onChooseCategory(null)}>
            <i className="dot hollow" />
            <span className="cut">{t('全部音乐')}</span>
            <span className="count figure">{total}</span>
          </Place>
          {categories.map((category) => {
            const name = defaultName(category.name)
            const { music, failed } = rooms.get(category.id) ?? NONE
            return (
              <Place
                key={category.id}
                name={category.name}
                title={name}
                current={category.id === activeCategoryId}
                sounding={sounding.categories.has(category.id)}
                drop={drops('category', category.id)}
                dialogs={showLocked ? undefined : dialogsOf(onCategoryDialog, category)}
                onChoose={() => props.onChooseCategory(category.id)}
              >
                <i className="dot" style={{ '--dot': category.color } as CSSProperties} />
                <span className="cut">{name}</span>
                {category.isStandby && <span className="badge">{t('候场')}</span>}
                <Failed count={failed} />
                <span className="count figure" title={String(music)}>
                  {music}
                </span>
              </Place>
            )
          })}
        </div>
      </div>
      <div className="panel-foot">
        <button type="button" className="place" onClick={props.onOpenSettings}>
          <Icon name="settings" />
          <span className="cut">{t('功能菜单')}</span>
          <Icon name="right" className="icon count" />
        </button>
      </div>
    </>
  )
})

interface HeadingProps {
  label: string
  add: string
  locked: boolean
  onAdd: ((kind: 'create') => void) | undefined
}

function Heading({ label, add, locked, onAdd }: HeadingProps) {
  return (
    <div className="section-heading">
      <h2>{label}</h2>
      {onAdd && (
        <Button
          look="quiet"
          dense
          icon="plus"
          label={add}
          disabled={locked}
          onClick={() => onAdd('create')}
        />
      )}
    </div>
  )
}

function Failed({ count }: { count: number }) {
  return count > 0 ? <span className="badge danger">! {count}</span> : null
}

interface PlaceDrop {
  hint: string | undefined
  row: Pick<React.ComponentProps<'div'>, 'onDragEnter' | 'onDragOver' | 'onDragLeave' | 'onDrop'>
  grip?: Pick<React.ComponentProps<'span'>, 'onDragStart' | 'onDragEnd'> | undefined
}

interface PlaceProps {
  /** As stored. */
  name: string
  title?: string
  tall?: boolean
  current: boolean
  sounding?: boolean
  drop?: PlaceDrop
  dialogs?: { rename: () => void; remove: () => void } | undefined
  onChoose: () => void
  children: ReactNode
}

function Place({ name, title, tall, current, sounding, drop, dialogs, onChoose, children }: PlaceProps) {
  const classes = ['place', tall && 'tall', sounding && 'sounding', dialogs && 'editable']
  return (
    <div className={['place-row', drop?.hint].filter(Boolean).join(' ')} {...drop?.row}>
      <button
        type="button"
        className={classes.filter(Boolean).join(' ')}
        title={title}
        aria-current={current}
        onClick={onChoose}
      >
        {children}
      </button>
      {drop?.grip && (
        <span
          role="img"
          className="grip"
          draggable
          title={t('拖动调整顺序')}
          aria-label={t('拖动调整{0}的位置', [name])}
          {...drop.grip}
        >
          <Icon name="grip" />
        </span>
      )}
      {dialogs && (
        <span className="place-actions">
          <Button look="quiet" dense icon="edit" label={t('重命名{0}', [name])} onClick={dialogs.rename} />
          <Button look="quiet" dense icon="close" label={t('删除{0}', [name])} onClick={dialogs.remove} />
        </span>
      )}
    </div>
  )
}

interface Hint {
  readonly kind: PlaceKind
  readonly id: string
  /** Cards are over the place; or a place of the same kind would come before or after it. */
  readonly at: 'cards' | Placement
}

interface DraggedTracks {
  readonly projectId: string
  readonly trackIds: readonly string[]
}

function draggedTracks(event: DragEvent): DraggedTracks | null {
  try {
    const value: unknown = JSON.parse(event.dataTransfer.getData(TRACKS_DRAG))
    if (!isRecord(value) || typeof value.projectId !== 'string' || !Array.isArray(value.trackIds)) return null
    const trackIds = value.trackIds.filter((id): id is string => typeof id === 'string')
    return trackIds.length > 0 ? { projectId: value.projectId, trackIds } : null
  } catch {
    return null
  }
}

const halfOf = ({ currentTarget, clientY }: DragEvent): Placement => {
  const { top, height } = currentTarget.getBoundingClientRect()
  return clientY < top + height / 2 ? 'before' : 'after'
}

/** Places take cards of the library, and places of their own kind that change their order. */
function useSidebarDrops(props: SidebarProps): (kind: PlaceKind, id: string) => PlaceDrop {
  const { activeProjectId, showLocked, onDropTracks } = props
  const dragged = useRef<{ kind: PlaceKind; id: string } | null>(null)
  const [hint, setHint] = useState<Hint | null>(null)
  const show = (next: Hint | null) =>
    setHint((last) =>
      last?.kind === next?.kind && last?.id === next?.id && last?.at === next?.at ? last : next,
    )
  const takesCards = (event: DragEvent) =>
    event.dataTransfer.types.includes(TRACKS_DRAG) && !showLocked && onDropTracks !== undefined

  return (kind, id) => {
    const reorder = kind === 'project' ? props.onReorderProject : props.onReorderCategory
    const here = hint?.kind === kind && hint.id === id ? hint.at : undefined

    function over(event: DragEvent) {
      const cards = takesCards(event)
      if (!cards && dragged.current?.kind !== kind) return
      if (!cards && dragged.current?.id === id) return show(null)
      event.preventDefault()
      event.stopPropagation()
      const copies = cards && (kind === 'project' || event.ctrlKey || event.metaKey)
      event.dataTransfer.dropEffect = copies ? 'copy' : 'move'
      show({ kind, id, at: cards ? 'cards' : halfOf(event) })
    }

    function drop(event: DragEvent) {
      const source = dragged.current
      dragged.current = null
      show(null)
      if (takesCards(event)) {
        event.preventDefault()
        event.stopPropagation()
        const cards = draggedTracks(event)
        if (!cards) return
        const target = kind === 'project' ? id : activeProjectId
        const copy = kind === 'project' || cards.projectId !== target || event.ctrlKey || event.metaKey
        onDropTracks?.(cards.projectId, cards.trackIds, target, kind === 'project' ? null : id, copy)
      } else if (source?.kind === kind && source.id !== id) {
        event.preventDefault()
        event.stopPropagation()
        reorder?.(source.id, id, halfOf(event))
      }
    }

    return {
      hint: here && (here === 'cards' ? 'drop-target' : `drop-${here}`),
      row: {
        onDragEnter: over,
        onDragOver: over,
        onDragLeave(event) {
          if (here && !event.currentTarget.contains(event.relatedTarget as Node | null)) show(null)
        },
        onDrop: drop,
      },
      grip:
        showLocked || !reorder
          ? undefined
          : {
              onDragStart(event) {
                event.stopPropagation()
                dragged.current = { kind, id }
                event.dataTransfer.effectAllowed = 'move'
                event.dataTransfer.setData(ORDER_DRAG, `${kind}:${id}`)
                event.dataTransfer.setData('text/plain', id)
              },
              onDragEnd() {
                dragged.current = null
                show(null)
              },
            },
    }
  }
}
