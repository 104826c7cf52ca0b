import { type CSSProperties, useCallback, useEffect, useRef, useState } from 'react'
import './assistant-window.css'
import { Button } from '../../controls/button'
import { Slider } from '../../controls/slider'
import { MARK, marked } from '../../marks'
import { usePlayer } from '../../player/use-player'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { usePhonesLetIn } from '../../remote/use-remote'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { receipts } from './feedback'

const SAVE_AFTER_MS = 200

/** The notes and their receipts, large enough for whoever stands beside the operator. */
export function StageAssistantWindow() {
  const { assistant } = usePlayer().stage
  const connected = usePhonesLetIn()
  const state = useObservable(assistant.state)
  const [scale, changeScale, saveScale] = useScale()
  const { cue, acknowledgements } = state
  return (
    <section className="assistant-window" aria-label={t('台助反馈')} {...marked(MARK.keyExempt)}>
      <header>
        <h1 className="title">{t('台助反馈')}</h1>
        <span>{t('缩放')}</span>
        <Slider
          aria-label={t('台助提示窗口缩放')}
          min={80}
          max={250}
          step={10}
          value={scale}
          onChange={changeScale}
          onPointerUp={saveScale}
          onKeyUp={saveScale}
          onBlur={saveScale}
        />
        <output className="figure">{scale}%</output>
        <Button
          dense
          title={t('恢复 100%')}
          disabled={scale === 100}
          onClick={() => {
            changeScale(100)
            saveScale()
          }}
        >
          {t('重置')}
        </Button>
        <Button dense disabled={!cue} onClick={assistant.clear}>
          {t('撤回')}
        </Button>
      </header>
      <div className="delivered slim-bar" style={{ zoom: scale / 100 } as CSSProperties}>
        {cue ? (
          <>
            <h2>{t('台助提示')}</h2>
            {cue.cues.map(({ id, text }) => (
              <p key={id}>{text}</p>
            ))}
            <section role="status" aria-atomic="true">
              <strong>{receipts(state)}</strong>
              {!connected && <p className="soft">{t('连接未开启 · 扫码看监控后可查看')}</p>}
              {acknowledgements.length > 0 && (
                <ul>
                  {acknowledgements.map(({ clientId, name }) => (
                    <li key={clientId}>{name}</li>
                  ))}
                </ul>
              )}
            </section>
          </>
        ) : (
          <p className="soft">{t('当前没有台助提示')}</p>
        )}
      </div>
    </section>
  )
}

/** The size in force, how to change it, and how to store at once what was changed. */
function useScale(): readonly [number, (scale: number) => void, () => void] {
  const { env } = usePlayer()
  const { stageAssistantWindowScale: stored } = useUiPreferences()
  const [pending, setPending] = useState<number | null>(null)
  const unsaved = useRef<number | null>(null)
  const change = useCallback((scale: number) => {
    unsaved.current = scale
    setPending(scale)
  }, [])
  const save = useCallback(() => {
    if (unsaved.current === null) return
    setUiPreferences({ stageAssistantWindowScale: unsaved.current })
    unsaved.current = null
    setPending(null)
  }, [])
  useEffect(() => (pending === null ? undefined : env.timer(SAVE_AFTER_MS, save)), [pending, env, save])
  useEffect(() => save, [save])
  return [pending ?? stored, change, save]
}
