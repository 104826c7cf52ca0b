import { WINDOW_TITLE_END } from '#shared/windows/kinds'
import { t } from '../text/i18n'

const TOOLS = ['均衡器', '电子管染色', '压缩器', '频谱', '时间码', '台助反馈']

/** The title as the operator reads it. Titles that hold a name of the operator's stay as they are. */
export function localTitle(title: string): string {
  if (!title.endsWith(WINDOW_TITLE_END)) return title
  const name = title.slice(0, -WINDOW_TITLE_END.length)
  const board = /^(?:多端看板|演出监控)( \d+)?$/.exec(name)
  if (board) return t('多端看板') + (board[1] ?? '') + WINDOW_TITLE_END
  return TOOLS.includes(name) ? t(name) + WINDOW_TITLE_END : title
}
