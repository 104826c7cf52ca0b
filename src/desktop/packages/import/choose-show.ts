import type { Project } from '#shared/show/records'
import { cutText } from '#shared/text/cut'
import type { DesktopContext } from '../../context'
import { t } from '../../text/localization'
import { countMusic } from '../show-summary'

const PAGE = 4
const MAX_LABEL = 24

/** Asks which one show of a package to import, a few at a time; null when the operator wants none. */
export async function choosePackageProject(
  { host, mainWindow }: Pick<DesktopContext, 'host' | 'mainWindow'>,
  projects: readonly Project[],
  signal: AbortSignal,
): Promise<number | null> {
  for (let from = 0; mainWindow && !mainWindow.destroyed; ) {
    const shown = projects.slice(from, from + PAGE)
    const number = (at: number) => `${from + at + 1}. `
    const choices: { label: string; answer?: number; page?: number }[] = shown.map(({ name }, at) => ({
      label: number(at) + cutText(name.replace(/[\r\n\t]/g, ' '), MAX_LABEL),
      answer: from + at,
    }))
    if (from > 0) choices.push({ label: t('上一页'), page: from - PAGE })
    if (from + PAGE < projects.length) choices.push({ label: t('下一页'), page: from + PAGE })
    const pressed = await host.dialogs.message({
      parent: mainWindow,
      signal,
      kind: 'question',
      title: t('选择要导入的演出'),
      message: t('此演出包包含 {0} 个演出，请选择一个', [projects.length]),
      detail: shown
        .map(({ name, tracks }, at) => `${number(at)}${name} · ${t('{0} 首音乐', [countMusic(tracks)])}`)
        .join('\n'),
      buttons: [...choices.map(({ label }) => label), t('取消')],
      cancel: choices.length,
    })
    const choice = choices[pressed]
    if (choice?.page === undefined) return choice?.answer ?? null
    from = choice.page
  }
  return null
}
