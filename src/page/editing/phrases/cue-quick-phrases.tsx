import { type DragEvent, useEffect, useState } from 'react'
import {
  type CueQuickPhrasesPatch,
  PHRASE_KINDS,
  type Phrase,
  type PhraseKind,
} from '#shared/editing/quick-phrases'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { t } from '../../text/i18n'
import './cue-quick-phrases.css'
import { PHRASE_GROUPS, PhraseList } from './phrase-list'
import { getCueQuickPhrasesView, loadCueQuickPhrases, saveCueQuickPhrases, useCueQuickPhrases } from './store'

/** The kind of data under which a phrase is dragged. */
export const CUE_PHRASE_DRAG_TYPE = 'application/x-ombrix-cue-phrase'

interface CueQuickPhrasesProps {
  disabled?: boolean
  onInsert: (text: string, kind: PhraseKind) => void
  onDragBegin: (text: string) => void
  onDragFinish: () => void
}

/** People and equipment stand in brackets, so that they are found in a long note. */
const cuePhraseText = ({ text, kind }: Phrase) => (kind === 'resource' ? `【${text}】` : text)

/** The operator's own words, to be clicked or dragged into a note, and edited in place. */
export function CueQuickPhrases({ disabled = false, ...chips }: CueQuickPhrasesProps) {
  const { phrases, collapsed, following } = useCueQuickPhrases()
  /** What is being edited; none while the phrases are used. */
  const [draft, setDraft] = useState<readonly Phrase[] | null>(null)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  useEffect(() => {
    if (following) setDraft(null)
  }, [following])

  async function work(run: () => Promise<string>, failure: string): Promise<void> {
    setBusy(true)
    setError('')
    try {
      setError(await run())
    } catch {
      setError(failure)
    } finally {
      setBusy(false)
    }
  }

  const edit = () =>
    work(async () => {
      const own = await loadCueQuickPhrases()
      if (!getCueQuickPhrasesView().following) setDraft(own.phrases)
      return ''
    }, '常用词读取失败，请重试。')

  const save = (patch: CueQuickPhrasesPatch) =>
    work(async () => {
      const answer = await saveCueQuickPhrases(patch)
      if (!answer.ok) return answer.error
      if (patch.phrases) setDraft(null)
      return ''
    }, '常用词保存失败，请重试。')

  function cancel() {
    setDraft(null)
    setError('')
  }

  return (
    <div className="quick-phrases slim-bar">
      <header>
        <button
          type="button"
          className="button quiet dense"
          aria-expanded={!collapsed}
          disabled={busy || draft !== null || (disabled && !following)}
          onClick={() => save({ collapsed: !collapsed })}
        >
          <Icon name={collapsed ? 'right' : 'down'} />
          {t('快捷词条')}
        </button>
        {!draft && (
          <Button
            look="quiet"
            dense
            disabled={disabled || busy || following}
            title={following ? t('跟随主机期间使用主机常用词，退出同步后可编辑本机词库。') : undefined}
            onClick={edit}
          >
            {t(busy ? '读取中…' : '编辑常用词')}
          </Button>
        )}
      </header>
      {draft ? (
        <PhraseList
          draft={draft}
          busy={busy}
          disabled={disabled}
          onChange={setDraft}
          onCancel={cancel}
          onSave={() => save({ phrases: draft })}
        />
      ) : (
        !collapsed && <Chips phrases={phrases} disabled={disabled} {...chips} />
      )}
      {error && (
        <p role="status" className="phrases-error">
          {t(error)}
        </p>
      )}
    </div>
  )
}

interface ChipsProps extends Required<CueQuickPhrasesProps> {
  phrases: readonly Phrase[]
}

function Chips({ phrases, disabled, onInsert, onDragBegin, onDragFinish }: ChipsProps) {
  function drag(event: DragEvent, phrase: Phrase) {
    const text = cuePhraseText(phrase)
    event.stopPropagation()
    event.dataTransfer.effectAllowed = 'copy'
    event.dataTransfer.setData(CUE_PHRASE_DRAG_TYPE, text)
    event.dataTransfer.setData('text/plain', text)
    onDragBegin(text)
  }
  return (
    <>
      {PHRASE_KINDS.map((kind) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row everywhere
        <div key={kind} role="group" className="phrase-chips" aria-label={t(PHRASE_GROUPS[kind])}>
          {phrases
            .filter((phrase) => phrase.kind === kind)
            .map((phrase) => (
              <button
                key={phrase.id}
                type="button"
                className={`phrase-chip ${kind}`}
                title={t('点击插入，或拖入正文指定位置')}
                disabled={disabled}
                draggable={!disabled}
                onClick={() => onInsert(cuePhraseText(phrase), kind)}
                onDragStart={(event) => drag(event, phrase)}
                onDragEnd={onDragFinish}
              >
                {phrase.text}
              </button>
            ))}
        </div>
      ))}
      {phrases.length === 0 && <p className="note">{t('点击编辑常用词，添加你的现场用语。')}</p>}
    </>
  )
}
