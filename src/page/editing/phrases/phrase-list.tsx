import { type FormEvent, useState } from 'react'
import {
  cutPhrase,
  MAX_PHRASES,
  PHRASE_KINDS,
  type Phrase,
  type PhraseKind,
} from '#shared/editing/quick-phrases'
import { Button } from '../../controls/button'
import { TextField } from '../../controls/field'
import { t } from '../../text/i18n'

export const PHRASE_GROUPS: Readonly<Record<PhraseKind, string>> = {
  resource: '人员与设备',
  action: '现场指令',
}

interface PhraseListProps {
  draft: readonly Phrase[]
  busy: boolean
  disabled: boolean
  onChange: (draft: readonly Phrase[]) => void
  onCancel: () => void
  onSave: () => void
}

/** Trades places with the next phrase of the same kind; those of the other kind stay where they are. */
function moved(draft: readonly Phrase[], phrase: Phrase, step: 1 | -1): readonly Phrase[] {
  const group = draft.filter(({ kind }) => kind === phrase.kind)
  const neighbour = group[group.indexOf(phrase) + step]
  if (!neighbour) return draft
  return draft.map((other) => (other === phrase ? neighbour : other === neighbour ? phrase : other))
}

/** The whole library as fields. What is typed gets its final form when it is saved. */
export function PhraseList({ draft, busy, disabled, onChange, onCancel, onSave }: PhraseListProps) {
  /** An input method is at work in a field: its syllables may be longer than the phrase will be. */
  const [composing, setComposing] = useState(false)
  const frozen = busy || disabled

  const rewrite = (phrase: Phrase, text: string) =>
    onChange(draft.map((other) => (other === phrase ? { ...phrase, text } : other)))

  const add = (kind: PhraseKind) => onChange([...draft, { id: crypto.randomUUID(), text: '', kind }])

  function save(event: FormEvent) {
    event.preventDefault()
    onSave()
  }

  return (
    <form className="phrase-list" onSubmit={save}>
      <p className="note">{t('保存后所有提示卡通用；不会修改已经写入的内容。')}</p>
      {PHRASE_KINDS.map((kind) => {
        const group = draft.filter((phrase) => phrase.kind === kind)
        const name = t(PHRASE_GROUPS[kind])
        return (
          <div key={kind} className="phrase-group">
            <header>
              <h3>{name}</h3>
              <Button
                look="quiet"
                dense
                icon="plus"
                label={t('添加{0}词条', [name])}
                disabled={frozen || draft.length >= MAX_PHRASES}
                onClick={() => add(kind)}
              >
                {t('添加')}
              </Button>
            </header>
            {group.map((phrase, at) => (
              <div key={phrase.id} className="phrase-row">
                <TextField
                  aria-label={t('词条内容')}
                  placeholder={t('输入常用词')}
                  // The operator has just asked for it.
                  autoFocus={phrase.text === ''}
                  value={phrase.text}
                  disabled={frozen}
                  onChange={(text) => rewrite(phrase, composing ? text : cutPhrase(text))}
                  onCompositionStart={() => setComposing(true)}
                  onCompositionEnd={(event) => {
                    setComposing(false)
                    rewrite(phrase, cutPhrase(event.currentTarget.value))
                  }}
                />
                <Button
                  look="quiet"
                  dense
                  icon="up"
                  label={t('上移')}
                  disabled={frozen || at === 0}
                  onClick={() => onChange(moved(draft, phrase, -1))}
                />
                <Button
                  look="quiet"
                  dense
                  icon="down"
                  label={t('下移')}
                  disabled={frozen || at === group.length - 1}
                  onClick={() => onChange(moved(draft, phrase, 1))}
                />
                <Button
                  look="quiet"
                  dense
                  icon="close"
                  label={t('删除词条')}
                  disabled={frozen}
                  onClick={() => onChange(draft.filter((other) => other !== phrase))}
                />
              </div>
            ))}
          </div>
        )
      })}
      <footer>
        <span className="figure soft">{`${draft.length} / ${MAX_PHRASES}`}</span>
        <Button dense disabled={busy} onClick={onCancel}>
          {t('取消')}
        </Button>
        <Button type="submit" look="primary" dense busy={busy} disabled={frozen || composing}>
          {t(busy ? '保存中…' : '保存')}
        </Button>
      </footer>
    </form>
  )
}
