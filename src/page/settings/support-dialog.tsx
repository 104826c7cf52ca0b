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
import { GeneralSettings, type GeneralTab } from './general'
import { DeveloperContact } from './help/contact'
import { DeveloperInfoDialog } from './help/developer-info'
import { useDiagnosticExports } from './help/diagnostics'
import { showPress } from './press-effect'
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

/** The function menu. Only the open tab exists: what another one measures or lists costs nothing. */
export function SupportDialog({ monitorSettings, features = FEATURES }: SupportDialogProps) {
  useUiPreferences()
  const { ops } = usePlayer()
  const tab = usePlayerState((state) => state.settingsTab)
  const [generalTab, setGeneralTab] = useState<GeneralTab>('appearance')
  const [developerInfo, setDeveloperInfo] = useState(false)
  const exports = useDiagnosticExports()
  const Panel = tab === 'contact' ? DeveloperContact : features.find(({ id }) => id === tab)?.panel
  return (
    <>
      <Dialog
        {...marked(MARK.playbackSettings)}
        className="settings"
        backdrop={CLASS.supportBackdrop}
        eyebrow={`${PROGRAM_NAME} ${EDITION}`.toUpperCase()}
        title={t('功能菜单')}
        firstFocus={firstFocus}
        inert={developerInfo}
        onClickCapture={showPress}
        onClose={ops.closeSupport}
      >
        <SettingsSections features={features} onDeveloperInfo={() => setDeveloperInfo(true)} />
        <div className="settings-content">
          {tab === 'general' ? (
            <GeneralSettings
              active={generalTab}
              onSelect={setGeneralTab}
              features={features}
              monitorSettings={monitorSettings}
              exports={exports}
            />
          ) : (
            <div key={tab} className="settings-panel">
              <Suspense>{Panel && <Panel />}</Suspense>
            </div>
          )}
        </div>
      </Dialog>
      {developerInfo && <DeveloperInfoDialog onClose={() => setDeveloperInfo(false)} />}
    </>
  )
}
