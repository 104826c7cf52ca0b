import { type ReactNode, Suspense, useState } from 'react'
import { EDITION, PROGRAM_NAME } from '#shared/text/product'
import { Dialog } from '../controls/surfaces/dialog'
import type { FirstFocus } from '../controls/surfaces/dialog-focus'
import { FEATURES, type Feature } from '../features'
import { isPointerInteraction } from '../keyboard/playback-focus'
import { CLASS, MARK, marked } from '../marks'
import { usePlayer, usePlayerState } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { GeneralSettings, type GeneralTab } from './general-settings'
import { SettingsSections } from './sections'
// After the dialog's own styles, which it changes.
import './support-dialog.css'

/** Opened with the pointer, the dialog itself has the focus: the playback keys go on working over it. */
const firstFocus: FirstFocus = (box) =>
  isPointerInteraction(box.ownerDocument) ? box : box.querySelector<HTMLElement>('button:enabled')

interface SupportDialogProps {
  monitorSettings?: ReactNode
  features?: readonly Feature[]
}

/** The function menu. */
export function SupportDialog({ monitorSettings, features = FEATURES }: SupportDialogProps) {
  useUiPreferences()
  const { ops } = usePlayer()
  const tab = usePlayerState((state) => state.settingsTab)
  const [generalTab, setGeneralTab] = useState<GeneralTab>('appearance')
  const Panel = features.find(({ id }) => id === tab)?.panel
  const content =
    tab === 'general' ? (
      <GeneralSettings active={generalTab} onSelect={setGeneralTab} monitorSettings={monitorSettings} />
    ) : (
      <div key={tab} className="settings-panel">
        <Suspense>{Panel && <Panel />}</Suspense>
      </div>
    )
  return (
    <Dialog
      {...marked(MARK.playbackSettings)}
      className={features.length > 0 ? 'settings with-sections' : 'settings'}
      backdrop={CLASS.supportBackdrop}
      eyebrow={`${PROGRAM_NAME} ${EDITION}`.toUpperCase()}
      title={t('功能菜单')}
      firstFocus={firstFocus}
      onClose={ops.closeSupport}
    >
      {features.length > 0 && <SettingsSections features={features} />}
      <div className="settings-content">{content}</div>
    </Dialog>
  )
}
