/*
 * Lets the user switch where project files are stored, a change that needs a restart. The status
 * is read through the desktop bridge; turning the switch only opens a confirmation, and confirming
 * sends the request. From then on the controls stay locked until the request is rejected or the
 * bridge reports a failed restart. Both ways lead back to a usable switch with an error text.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { ProjectStorageStatus } from '#shared/packages/project-storage'
import { Button } from '../../controls/button'
import { Switch } from '../../controls/switch'
import { useEscape } from '../../escape'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'

const TITLE = '工程文件存放至安装目录'
const NOT_STARTED = '未能开始迁移。当前存储位置未更改，请检查目标磁盘可用空间与写入权限后重试。'

/** Moves the project beside the installed program, or back; only an installed player on Windows offers it. */
export function ProjectStorageSettings() {
  const { desktop, platform } = usePlayer()
  const [status, setStatus] = useState<ProjectStorageStatus | null>(null)
  const [asking, setAsking] = useState(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  // Also tells whether the component is still mounted: React empties the ref on unmount.
  const panel = useRef<HTMLElement>(null)
  // Undefined off Windows or without the desktop bridge; the status then stays null and the
  // section hidden.
  const bridge = platform === 'win32' ? desktop?.ombrixDesktop : undefined
  const focusSwitch = () => panel.current?.querySelector<HTMLElement>('[role="switch"]')?.focus()

  const readStatus = useEffectEvent(async (first: boolean) => {
    // A failed read gives null and a missing bridge undefined; either leaves the last known status
    // in place.
    const answer = await bridge?.getProjectStorage().catch(() => null)
    if (!answer || !panel.current) return
    setStatus(answer)
    if (first && answer.lastError) {
      setError(t('上次迁移未完成，已保留原存储位置。请检查目标磁盘可用空间与写入权限后重试。'))
    }
  })
  // An effect event sees the current props and state without being a dependency, so the
  // subscription below isn't renewed at each render.
  const hearFailure = useEffectEvent(({ message, detail }: { message?: string; detail?: string }) => {
    setBusy(false)
    setAsking(false)
    // Pending is cleared by hand, without waiting for the new read, because a locked switch is
    // disabled and can't take focus.
    setStatus((known) => known && { ...known, pending: false })
    const words = message
      ? [message, detail].filter(Boolean).join('\n')
      : t('存储位置切换未完成，原数据仍在原位置。请检查磁盘空间或权限后重试。')
    setError(words)
    // Waits a frame so that React can first render the switch as enabled.
    requestAnimationFrame(focusSwitch)
    // False keeps the general text for lastError from replacing the message just set.
    void readStatus(false)
  })
  useEffect(() => {
    const stop = bridge?.onProjectStorageRestartFailed((failure) => hearFailure(failure))
    void readStatus(true)
    return stop
  }, [bridge])

  // The element stands before the first answer, so that an answer after it has gone is dropped.
  if (!status?.supported) return <section ref={panel} hidden />
  // Busy covers the request made here, pending a change the bridge reports as under way.
  const locked = busy || status.pending

  async function apply(): Promise<void> {
    if (locked || !bridge || !status) return
    setBusy(true)
    setError('')
    try {
      // On success busy stays set, as the restart is to follow. After a rejection the confirmation
      // stays open for another try.
      await bridge.setProjectStorage(!status.enabled)
    } catch {
      setBusy(false)
      setError(t(NOT_STARTED))
    }
  }

  return (
    <section ref={panel} className="project-storage" aria-label={t(TITLE)}>
      <div className="switch-row">
        <div>
          <strong>{t(TITLE)}</strong>
          <p>
            {t('默认存储位置更适合日常使用。仅在系统盘空间不足时，建议启用此选项，以保持播放器稳定运行。')}
          </p>
        </div>
        <Switch
          label={t(TITLE)}
          on={status.enabled}
          disabled={locked}
          onChange={() => {
            setError('')
            setAsking(true)
          }}
        />
      </div>
      <p className="note">{t('更改前会保存当前资料，重启后迁移工程文件。')}</p>
      {status.sameVolume && <p className="note">{t('安装目录位于同一磁盘，切换不会增加该磁盘可用空间。')}</p>}
      {asking && (
        <Confirmation
          status={status}
          busy={busy}
          locked={locked}
          onApply={() => void apply()}
          onCancel={() => {
            // The focused button vanishes with the confirmation, so focus goes back to the switch.
            setAsking(false)
            focusSwitch()
          }}
        />
      )}
      {locked && <p role="status">{t('正在保存资料并准备重启，请稍候…')}</p>}
      {error && (
        <p className="failure-note" role="alert">
          {error}
        </p>
      )}
    </section>
  )
}

interface ConfirmationProps {
  status: ProjectStorageStatus
  busy: boolean
  locked: boolean
  onApply: () => void
  onCancel: () => void
}

function Confirmation({ status, busy, locked, onApply, onCancel }: ConfirmationProps) {
  const cancel = useRef<HTMLButtonElement>(null)
  const title = t(status.enabled ? '恢复默认存储位置' : '确认更改存储位置')
  useEscape(onCancel, { busy: locked, surface: cancel })
  // Focus starts on Cancel, so a hasty Enter doesn't start the move.
  useEffect(() => cancel.current?.focus(), [])
  return (
    <fieldset className="storage-confirmation">
      <legend>{title}</legend>
      <dl>
        <dt>{t('当前位置')}</dt>
        <dd>{status.directory}</dd>
        <dt>{t('目标位置')}</dt>
        <dd>{status.targetDirectory}</dd>
      </dl>
      <Button ref={cancel} disabled={locked} onClick={onCancel}>
        {t('取消')}
      </Button>
      <Button look="primary" busy={busy} disabled={locked} onClick={onApply}>
        {t(busy ? '正在保存并重启…' : '迁移并重启')}
      </Button>
    </fieldset>
  )
}
