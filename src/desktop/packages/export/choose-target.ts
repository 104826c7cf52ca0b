/*
 * Asks for a target path until there is one that is free or may be replaced. The save dialog only
 * knows the name as typed, so a name completed with the extension is looked up here, and a “no”
 * reopens the dialog with that name.
 */
import { basename } from 'node:path'
import { PRODUCT_NAME } from '#shared/text/product'
import type { ForeignFiles } from '../../foreign/foreign-files'
import type { DesktopHost, HostWindow } from '../../host/host'
import { t } from '../../text/localization'
import { packageFilter, withPackageExtension } from '../package-files'

/** Where the operator wants the package; null when the dialog was dismissed. */
export async function chooseTarget(
  { dialogs, foreign }: { dialogs: DesktopHost['dialogs']; foreign: ForeignFiles },
  { parent, fileName, signal }: { parent: HostWindow; fileName: string; signal: AbortSignal },
): Promise<string | null> {
  for (let proposal = fileName; ; ) {
    const chosen = await dialogs.save({
      parent,
      title: t('导出{0}演出', [PRODUCT_NAME]),
      button: t('导出演出包'),
      defaultPath: proposal,
      filters: [packageFilter()],
      signal,
    })
    if (!chosen) return null
    const target = withPackageExtension(chosen)
    // About the name as it was typed, the dialog has asked itself.
    if (target === chosen) return target
    // A look that succeeds means that something is there, so success gives false and failure true.
    const isFree = await foreign.run('look', target, { signal }).then(
      () => false,
      () => true,
    )
    // After an abort no question is asked; the export itself stops at the signal.
    if (isFree || signal.aborted || (await mayReplace(dialogs, { parent, signal }, target))) return target
    proposal = target
  }
}

async function mayReplace(
  dialogs: DesktopHost['dialogs'],
  around: { parent: HostWindow; signal: AbortSignal },
  path: string,
): Promise<boolean> {
  const pressed = await dialogs.message({
    ...around,
    kind: 'question',
    title: t('替换演出包'),
    message: t('“{0}”已存在，要替换它吗？', [basename(path)]),
    buttons: [t('替换'), t('取消')],
    focused: 1,
    cancel: 1,
  })
  // Closing the question counts as button 1, so only a press on the first replaces the file.
  return pressed === 0
}
