import { JobStatus } from '../../controls/job-status'
import { SwitchRow } from '../../controls/switch'
import { MARK, marked } from '../../marks'
import { useGuards, usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import type { SectionProps } from './music-card'

/** Lets one-sided files be heard on both outputs. */
export function ChannelCopy({ count, agreement, disabled }: SectionProps) {
  const { smartChannelEnabled } = useUiPreferences()
  const { channelCopy } = usePlayer().editing
  const { busy, progress, error } = useObservable(channelCopy.state)
  const locked = useGuards((guards) => guards.sound())
  if (!smartChannelEnabled) return null
  return (
    <section {...marked(MARK.keyExempt)}>
      <SwitchRow
        title={t('单声道变双声道')}
        hint={t('自动识别单边声音，立体声保持原样')}
        on={agreement.channelCopy}
        disabled={disabled || locked || busy || count === 0}
        onChange={(on) => void channelCopy.setEnabled(on)}
      />
      <JobStatus busy={busy} progress={progress} error={error} onCancel={channelCopy.cancel} />
    </section>
  )
}
