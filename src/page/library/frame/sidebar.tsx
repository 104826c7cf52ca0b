/*
 * Lists the shows and the categories of the open show, with their counts, failures and marks for
 * music that plays out of view. The derived values are memoised from the props, and each row is a
 * Place that gets its drag handlers from useSidebarDrops. Choices, dialogs, new orders and dropped
 * tracks all go back to the parent through callbacks; the lists themselves are never changed here.
 * A locked show takes away the rename and delete buttons and disables the add buttons, while
 * choosing a place still works.
 */
import { type CSSProperties, type DragEvent, memo, useMemo } from 'react'
import type { Placement } from '#shared/show/cells/list-order'
import type { Category, Project, ShowView, Track } from '#shared/show/records'
import { Icon } from '../../controls/icon'
import { CLASS } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { defaultName, t } from '../../text/i18n'
import { Failed, Heading, Place } from './place'
import { countMusic, NONE, playbackLocations, projectMonogram } from './show-counts'
import './sidebar.css'
import { useSidebarDrops } from './use-sidebar-drops'

/**
 * The item is optional because a heading opens the dialog with 'create' alone; renaming and
 * deleting pass the item they are about.
 */
type DialogKind<Item> = (kind: 'create' | 'rename' | 'delete', item?: Item) => void

export interface SidebarProps {
  projects: readonly Project[]
  activeProjectId: string
  /**
   * Null stands for all music rather than a single category.
   */
  activeCategoryId: ShowView
  /** Of the open show. */
  categories: readonly Category[]
  /**
   * The category counts come from these tracks, whereas the show counts and the sounding marks
   * read the tracks inside projects.
   */
  tracks: readonly Track[]
  /**
   * Left out, it means that nothing is playing.
   */
  playingIds?: readonly string[]
  showLocked: boolean
  onChooseProject: (id: string) => void
  onChooseCategory: (id: ShowView) => void
  onProjectDialog?: DialogKind<Project> | undefined
  onCategoryDialog?: DialogKind<Category> | undefined
  onReorderProject?: ((id: string, targetId: string, placement: Placement) => void) | undefined
  onReorderCategory?: ((id: string, targetId: string, placement: Placement) => void) | undefined
  /**
   * The target category is null when the cards land on a show instead of a category. The drop
   * handler has already settled whether to copy.
   */
  onDropTracks?:
    | ((fromShow: string, ids: readonly string[], toShow: string, to: ShowView, copy: boolean) => void)
    | undefined
  /** Files from the system; folders among them become categories. */
  onDropCategoryFiles?: ((event: DragEvent) => void) | undefined
  onOpenSettings: () => void
}

/**
 * Without an opener the result is undefined, which makes Place leave out its action buttons.
 */
const dialogsOf = <Item,>(open: DialogKind<Item> | undefined, item: Item) =>
  open && { rename: () => open('rename', item), remove: () => open('delete', item) }

/** Shows, the categories of the open one, and the way into the function menu. */
export const Sidebar = memo(function Sidebar(props: SidebarProps) {
  const { projects, activeProjectId, activeCategoryId, categories, tracks, showLocked } = props
  const { playingIds = [], onProjectDialog, onCategoryDialog } = props
  useUiPreferences()
  // Holds the shows and categories that sound out of view. Changing the category on view can
  // change the marks even while the same tracks play on, so both active ids are dependencies.
  const sounding = useMemo(
    () => playbackLocations(projects, playingIds, activeProjectId, activeCategoryId),
    [projects, playingIds, activeProjectId, activeCategoryId],
  )
  // A constant key gathers all tracks of a show under one entry. The result keeps the order of
  // projects, which the lookup by index below relies on; a show without music gets NONE.
  const shows = useMemo(
    () => projects.map((project) => countMusic(project.tracks, () => '').get('') ?? NONE),
    [projects],
  )
  // A category without music has no entry here, so readers need a fallback.
  const rooms = useMemo(() => countMusic(tracks, (track) => track.categoryId), [tracks])
  // Adds up the categories: 4 and 3 make 7. Failed tracks are included, since they count as music
  // too.
  const total = [...rooms.values()].reduce((sum, { music }) => sum + music, 0)
  // Called once for the whole sidebar, so that the rows share one memory of what is dragged and
  // one hint.
  const drops = useSidebarDrops(props)

  return (
    <>
      <div className="panel-scroll">
        <Heading label={t('演出项目')} add={t('新建演出项目')} locked={showLocked} onAdd={onProjectDialog} />
        {projects.map((project, at) => {
          const name = defaultName(project.name)
          // shows is mapped from the same projects array, so there is an entry at each index.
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
            // Falls back to zero for a category that has no music yet.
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
      <div className={`panel-foot ${CLASS.sidebarFoot}`}>
        <button type="button" className="place" onClick={props.onOpenSettings}>
          <Icon name="settings" />
          <span className="cut">{t('功能菜单')}</span>
          <Icon name="right" className="icon count" />
        </button>
      </div>
    </>
  )
})
