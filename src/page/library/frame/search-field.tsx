import { useEffect, useState } from 'react'
import { Icon } from '../../controls/icon'
import { MARK, marked } from '../../marks'
import { t } from '../../text/i18n'

/**
 * A text field with a draft of its own, since the new search comes back a frame later. Chromium empties a field of
 * type "search" on Escape, so that leaving it would lose the search.
 */
export function SearchField({ value, onChange }: { value: string; onChange: (text: string) => void }) {
  const [draft, setDraft] = useState(value)
  useEffect(() => setDraft(value), [value])
  return (
    <label className="search">
      <Icon name="search" />
      {/* biome-ignore lint/a11y/useSemanticElements: see above */}
      <input
        type="text"
        role="searchbox"
        className="field"
        {...marked(MARK.keyExempt)}
        aria-label={t('搜索音乐')}
        placeholder={t('搜索曲目…')}
        value={draft}
        onChange={(event) => {
          setDraft(event.target.value)
          onChange(event.target.value)
        }}
      />
    </label>
  )
}
