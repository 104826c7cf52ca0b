import './feedback.css'
import type { StageAssistantState } from '#shared/stage/assistant'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { MARK, marked } from '../../marks'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { usePhonesLetIn } from '../../remote/use-remote'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'

/** How many have read it, in words. */
export const receipts = ({ acknowledgements }: StageAssistantState) =>
  acknowledgements.length > 0 ? t('{0} 位已收到', [acknowledgements.length]) : t('等待台助确认')

/** What the people behind the stage were sent, and who has read it. */
export function StageAssistantFeedback() {
  const { assistant, assistantWindow } = usePlayer().stage
  const connected = usePhonesLetIn()
  useUiPreferences()
  const state = useObservable(assistant.state)
  const failed = useObservable(assistantWindow.failed)
  if (!state.cue) return null
  const names = state.acknowledgements.map(({ name }) => name).join('、')
  const status = connected ? receipts(state) : t('连接未开启 · 扫码看监控后可查看')
  return (
    <section className="assistant-feedback" aria-label={t('台助反馈')} {...marked(MARK.keyExempt)}>
      <Icon name="text-file" />
      <strong className="cut">
        <span className="what">{t('台助提示')} · </span>
        {state.cue.cue.text.trim()}
      </strong>
      <span className="soft cut" role="status">
        {names ? `${status} · ${names}` : status}
      </span>
      <Button dense title={t('独立窗口，可拖至其他屏幕')} onClick={assistantWindow.popOut}>
        {t('弹出 ↗')}
      </Button>
      <Button dense onClick={assistant.clear}>
        {t('撤回')}
      </Button>
      {failed && (
        <p className="failure-note" role="alert">
          {t('无法打开台助反馈窗口')}
        </p>
      )}
    </section>
  )
}
