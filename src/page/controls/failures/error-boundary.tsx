import { Component, type ErrorInfo, type ReactNode } from 'react'
import './failure.css'
import { failureText } from '#shared/text/failure-text'
import { recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import { t } from '../../text/i18n'
import { Button } from '../button'

/** The name of whatever was thrown, for the record. */
export const failureName = (failure: unknown) => (failure instanceof Error && failure.name) || 'Error'

interface State {
  caught: { failure: unknown } | null
}

/**
 * Stands around everything that is drawn. Sound, saving and the keys live outside the drawing, so a
 * failure here costs only the picture until the interface is loaded again.
 */
export class ErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { caught: null }

  static getDerivedStateFromError(failure: unknown): State {
    return { caught: { failure } }
  }

  override componentDidCatch(failure: unknown, _info: ErrorInfo) {
    recordPlaybackDiagnostic('ui.root-error', { errorName: failureName(failure), panel: 'root' }, true)
  }

  override render() {
    const { caught } = this.state
    if (!caught) return this.props.children
    const { failure } = caught
    return (
      <main className="interface-failure" role="alert">
        <div>
          <p className="eyebrow">{t('界面异常')}</p>
          <h1 className="title">{t('播放器界面遇到问题')}</h1>
          <p>{t('播放器界面需要恢复。请确认现场音频状态后重试；若问题持续，请保留此画面并联系技术支持。')}</p>
          <code>{failureText(failure) || String(failure)}</code>
          <div className="row">
            <Button look="primary" onClick={() => this.setState({ caught: null })}>
              {t('重新加载界面')}
            </Button>
            <Button onClick={() => window.location.reload()}>{t('刷新整个页面')}</Button>
          </div>
        </div>
      </main>
    )
  }
}
