import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { FontScalePopover } from './font-scale'

/** Each view of the library has its own sizes, for all shows. */
const VIEWS = {
  grid: { scope: '卡片模式 · 全部演出通用', name: 'musicNameFontScale', tag: 'musicTagFontScale' },
  list: { scope: '列表模式 · 全部演出通用', name: 'musicListNameFontScale', tag: 'musicListTagFontScale' },
} as const

/** The size in which the open view of the library writes the names or the tags of music. */
export function MusicFontScale({ of, label }: { of: 'name' | 'tag'; label: string }) {
  const preferences = useUiPreferences()
  const view = VIEWS[preferences.libraryView === 'list' ? 'list' : 'grid']
  return (
    <FontScalePopover
      // The wheel begins anew in another view.
      key={view.scope}
      label={label}
      scope={view.scope}
      value={preferences[view[of]]}
      onChange={(scale) => setUiPreferences({ [view[of]]: scale ?? 1 })}
    />
  )
}
