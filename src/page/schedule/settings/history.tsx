import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { momentText } from '../moment'

const SHOWN = 8

const STATES = { played: '已播放', sent: '等待确认', skipped: '已跳过', failed: '失败' } as const

const [OF_CATEGORY] = '分类计划已开始，共 {0} 首'.split('{0}') as [string]

/** Of a single card, the name is all that is said, and names are never translated. */
const isName = (status: string, message: string) => status === 'played' && !message.startsWith(OF_CATEGORY)

/** What has become of the last starts. */
export function History() {
  const rows = useObservable(usePlayer().schedule.status, (status) => status.history)
  if (rows.length === 0) return null
  return (
    <section>
      <h2>{t('最近执行')}</h2>
      <ul className="schedule-history">
        {rows.slice(0, SHOWN).map(({ id, at, title, status, message }) => (
          <li key={id}>
            <time className="figure">{momentText(at)}</time>
            <strong className="cut">{title}</strong>
            <small className="note">
              {[t(STATES[status] ?? STATES.failed), isName(status, message) ? message : t(message)]
                .filter(Boolean)
                .join(' · ')}
            </small>
          </li>
        ))}
      </ul>
    </section>
  )
}
