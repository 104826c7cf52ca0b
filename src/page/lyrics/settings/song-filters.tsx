import { Select, TextField } from '../../controls/field'
import { Icon } from '../../controls/icon'
import { defaultName, t } from '../../text/i18n'
import { categoryValue, LINK_STATES, type LinkState } from './songs'
import type { SongChoice } from './use-song-choice'

export function SongFilters({ choice: { projects, filter, setFilter } }: { choice: SongChoice }) {
  const offered = projects.filter(({ id }) => filter.project === '' || id === filter.project)
  return (
    <div className="lyrics-filters">
      {/* biome-ignore-start lint/a11y/noLabelWithoutControl: the controls lie in the Select */}
      <label>
        <span>{t('演出')}</span>
        <Select
          aria-label={t('歌词匹配演出')}
          value={filter.project}
          onChange={(event) => setFilter({ project: event.target.value, category: '' })}
        >
          <option value="">{t('全部演出')}</option>
          {projects.map(({ id, name }) => (
            <option key={id} value={id}>
              {defaultName(name)}
            </option>
          ))}
        </Select>
      </label>
      <label>
        <span>{t('分类')}</span>
        <Select
          aria-label={t('歌词匹配分类')}
          value={filter.category}
          onChange={(event) => setFilter({ category: event.target.value })}
        >
          <option value="">{t('全部分类')}</option>
          {offered.flatMap((project) =>
            project.categories.map(({ id, name }) => (
              <option key={categoryValue(project.id, id)} value={categoryValue(project.id, id)}>
                {filter.project ? defaultName(name) : `${defaultName(project.name)} · ${defaultName(name)}`}
              </option>
            )),
          )}
        </Select>
      </label>
      <label>
        <span>{t('关联状态')}</span>
        <Select
          aria-label={t('歌词关联状态')}
          value={filter.link}
          onChange={(event) => setFilter({ link: event.target.value as LinkState })}
        >
          {Object.entries(LINK_STATES).map(([link, name]) => (
            <option key={link} value={link}>
              {t(name)}
            </option>
          ))}
        </Select>
      </label>
      {/* biome-ignore-end lint/a11y/noLabelWithoutControl: as above */}
      <div className="search">
        <Icon name="search" />
        <TextField
          type="search"
          aria-label={t('搜索音乐')}
          placeholder={t('搜索音乐')}
          value={filter.search}
          onChange={(search) => setFilter({ search })}
        />
      </div>
    </div>
  )
}
