/*
 * Draws each guide topic as a native details element, so several can be open at once without React
 * state; numbers come from the list order, starting at 1, and titles serve as keys and must
 * differ.
 */
import { twoDigits } from '#shared/text/time'
import { Icon } from '../../controls/icon'
import { t } from '../../text/i18n'
import { GUIDE_TOPICS } from './guide-topics'

/** How the player is used, by topic. It needs no network. */
export function UserGuide() {
  return (
    <div className="guide">
      {GUIDE_TOPICS.map(({ title, text }, at) => (
        <details key={title}>
          <summary>
            <span className="soft figure">{twoDigits(at + 1)}</span>
            <strong>{t(title)}</strong>
            <Icon name="down" />
          </summary>
          <p>{t(text)}</p>
        </details>
      ))}
    </div>
  )
}
