import type { CSSProperties, ReactNode } from 'react'
import type { Category } from '#shared/show/records'
import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { defaultName, t } from '../../text/i18n'

interface HeadingProps {
  /** What is selected. */
  children: ReactNode
  category: Category | undefined
  /** How many cards are selected. */
  count: number
  locked: boolean
}

/** What the inspector speaks of, where it lies, and the way to delete it. */
export function Heading({ children, category, count, locked }: HeadingProps) {
  const { ops } = usePlayer()
  return (
    <div className="section-heading">
      <span className="row">
        <span>{children}</span>
        {count === 0 && <span className="cut">{t('未选择')}</span>}
        {category && (
          <>
            <i className="dot" style={{ '--dot': category.color } as CSSProperties} />
            <span className="cut">{defaultName(category.name)}</span>
          </>
        )}
      </span>
      {count > 0 && (
        <Button
          look="quiet"
          dense
          icon="delete"
          label={count > 1 ? t('删除已选（{0}）', [count]) : t('删除')}
          disabled={locked}
          onClick={ops.requestDeleteSelectedTracks}
        />
      )}
    </div>
  )
}
