import { Component, type ReactNode, useRef } from 'react'
import './failure.css'
import { exportPlaybackDiagnostics, recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import { useEscape } from '../../escape'
import { t } from '../../text/i18n'
import { Button } from '../button'
import { Icon } from '../icon'
import { failureName } from './error-boundary'

interface PanelErrorBoundaryProps {
  /** The area's name: a source text for `t`, and recorded as it stands. */
  name: string
  /** Gives the card the area's place, or lets it float. */
  className?: string
  /** Another value while failed draws the area again, such as another show. */
  resetKey?: unknown
  /** Stops all playback. */
  onStop?: () => void
  /** Closes the area. */
  onDismiss?: () => void
  children: ReactNode
}

interface State {
  failed: boolean
  exporting: boolean
  exportFailed: boolean
}

/** Keeps the failure of one area in its place, while the rest of the window and the sound go on. */
export class PanelErrorBoundary extends Component<PanelErrorBoundaryProps, State> {
  override state: State = { failed: false, exporting: false, exportFailed: false }

  static getDerivedStateFromError(): Partial<State> {
    return { failed: true }
  }

  override componentDidCatch(failure: unknown) {
    const fields = { panel: this.props.name, errorName: failureName(failure) }
    recordPlaybackDiagnostic('ui.panel-error', fields, true)
  }

  override componentDidUpdate(previous: PanelErrorBoundaryProps) {
    if (this.state.failed && !Object.is(previous.resetKey, this.props.resetKey)) this.retry()
  }

  retry = () => this.setState({ failed: false, exportFailed: false })

  /** What is closed is drawn again at once: it shows nothing then, and is there when it is opened anew. */
  dismiss = () => {
    this.props.onDismiss?.()
    this.retry()
  }

  export = async () => {
    if (this.state.exporting) return
    this.setState({ exporting: true, exportFailed: false })
    try {
      await exportPlaybackDiagnostics()
    } catch {
      this.setState({ exportFailed: true })
    } finally {
      this.setState({ exporting: false })
    }
  }

  override render() {
    const { name, className, onStop, onDismiss, children } = this.props
    const { failed, exporting, exportFailed } = this.state
    if (!failed) return children
    return (
      <section className={['panel-failure', className].filter(Boolean).join(' ')} role="alert">
        <Icon name="failed" />
        <strong>{t('{0}暂时无法显示', [t(name)])}</strong>
        <p className="soft">{t('可以重试此区域，当前播放不会因重试此区域而中断。')}</p>
        <div className="failure-ways">
          {onDismiss && <CloseButton onClose={this.dismiss} />}
          {onStop && <Button onClick={onStop}>{t('停止全部播放')}</Button>}
          <Button look="primary" onClick={this.retry}>
            {t('重试此区域')}
          </Button>
          <Button busy={exporting} disabled={exporting} onClick={this.export}>
            {t(exporting ? '正在导出…' : '导出诊断记录')}
          </Button>
        </div>
        {exportFailed && <p className="failure-note">{t('诊断记录未能导出，请稍后重试。')}</p>}
      </section>
    )
  }
}

/** Escape closes the card as it would have closed the area, in the window where that stands. */
function CloseButton({ onClose }: { onClose: () => void }) {
  const button = useRef<HTMLButtonElement>(null)
  useEscape(onClose, { surface: button })
  return (
    <Button ref={button} onClick={onClose}>
      {t('关闭')}
    </Button>
  )
}
