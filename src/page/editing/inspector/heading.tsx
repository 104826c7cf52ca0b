import type { CSSProperties, ReactNode } from 'react'
import type { Category } from '#shared/show/records'
import { defaultName } from '../../text/i18n'

interface HeadingProps {
  /** What is selected. */
  children: ReactNode
  category: Category | undefined
}

/** What the inspector speaks of, and where it lies. */
export function Heading({ children, category }: HeadingProps) {
  return (
    <div className="section-heading">
      <span className="row">
        <span>{children}</span>
        {category && (
          <>
            <i className="dot" style={{ '--dot': category.color } as CSSProperties} />
            <span className="cut">{defaultName(category.name)}</span>
          </>
        )}
      </span>
    </div>
  )
}
