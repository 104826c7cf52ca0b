import { useState } from 'react'
import { NOTICE_LONG_MS, NOTICE_MINUTE_MS, type NoticeDuration } from '#shared/stage/notice'
import { Button } from '../../controls/button'
import { Select } from '../../controls/field'
import { Dialog } from '../../controls/surfaces/dialog'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'

const MAX_TEXT = 1000

const NOTICE_DURATIONS = {
  '60000': { label: '1 分钟', ms: NOTICE_MINUTE_MS },
  '300000': { label: '5 分钟', ms: NOTICE_LONG_MS },
  forever: { label: '长久显示', ms: null },
} as const satisfies Record<string, { label: string; ms: NoticeDuration }>
export type NoticeDurationChoice = keyof typeof NOTICE_DURATIONS

interface NoticeEditorProps {
  /** What is shown at this moment. */
  text: string
  duration: NoticeDurationChoice
  onDuration: (duration: NoticeDurationChoice) => void
  onClose: () => void
}

/** Writes to everybody who watches a stage display. */
export function NoticeEditor({ text, duration, onDuration, onClose }: NoticeEditorProps) {
  const { notice } = usePlayer().stage
  /** Also one that is hidden on this board. */
  const shown = useObservable(notice) !== null
  const [draft, setDraft] = useState(text)
  function clear(): void {
    notice.clear()
    onClose()
  }
  function send(): void {
    notice.send(draft, NOTICE_DURATIONS[duration].ms)
    onClose()
  }
  return (
    <Dialog
      className="notice-editor"
      eyebrow="OMBRIXLIVE PRO"
      title={t('发送通知')}
      closeLabel={t('关闭通知编辑')}
      firstFocus={(box) => box.querySelector('textarea')}
      onClose={onClose}
    >
      <div className="dialog-body">
        <p className="soft">{t('通知将显示在各看板的波形区域，音乐继续播放。')}</p>
        <textarea
          className="field"
          rows={5}
          maxLength={MAX_TEXT}
          aria-label={t('通知内容')}
          placeholder={t('输入要让现场看到的提醒…')}
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
        />
        <div className="row">
          <div className="row">
            <span>{t('显示时长')}</span>
            <Select
              aria-label={t('通知显示时长')}
              value={duration}
              onChange={(event) => onDuration(event.target.value as NoticeDurationChoice)}
            >
              {Object.entries(NOTICE_DURATIONS).map(([choice, { label }]) => (
                <option key={choice} value={choice}>
                  {t(label)}
                </option>
              ))}
            </Select>
          </div>
          <span className="figure soft">{`${draft.length} / ${MAX_TEXT}`}</span>
        </div>
      </div>
      <footer>
        <Button disabled={!shown} onClick={clear}>
          {t('取消显示')}
        </Button>
        <Button look="primary" disabled={draft.trim() === ''} onClick={send}>
          {t('发送通知')}
        </Button>
      </footer>
    </Dialog>
  )
}
