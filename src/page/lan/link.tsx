import { useState } from 'react'
import { Button } from '../controls/button'
import { copyText } from '../controls/copy-text'
import { Select, TextField } from '../controls/field'
import { QrCode } from '../controls/qr-code'
import { t } from '../text/i18n'
import './link.css'

/** Address and port, as a person tells one network from another. */
const hostOf = (link: string) => new URL(link).host

/** One way in, at several addresses of this computer. */
export interface LinkChoice {
  /** The best address first. */
  readonly links: readonly string[]
  /** The one to show; empty when there is none. */
  readonly link: string
  /** Its host when the operator chose it, else empty. */
  readonly chosen: string
  readonly choose: (host: string) => void
}

/** Shows the best address unless another one is chosen, and goes back to it when the chosen one is gone. */
export function useLinkChoice(links: readonly string[]): LinkChoice {
  const [chosen, choose] = useState('')
  const own = links.find((link) => hostOf(link) === chosen)
  if (chosen && !own) choose('')
  return { links, link: own ?? links[0] ?? '', chosen: own ? chosen : '', choose }
}

export function AddressChoice({ links, chosen, choose }: LinkChoice) {
  const [best] = links
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the Select
    <label className="link-address">
      <span>{t('电脑网络地址')}</span>
      <Select disabled={!best} value={chosen} onChange={(event) => choose(event.target.value)}>
        <option value="">{[t('自动选择（推荐）'), best && hostOf(best)].filter(Boolean).join(' · ')}</option>
        {links.map(hostOf).map((host) => (
          <option key={host} value={host}>
            {host}
          </option>
        ))}
      </Select>
    </label>
  )
}

interface LinkCodeProps {
  link: string
  /** Source texts: what the code is for, and what stands in its place while there is no link. */
  label: string
  waiting: string
}

export function LinkCode({ link, label, waiting }: LinkCodeProps) {
  return (
    <div className="link-code">
      {link ? <QrCode text={link} label={t(label)} width={288} quietZone={3} /> : <p>{t(waiting)}</p>}
    </div>
  )
}

interface CopyLinkProps {
  link: string
  /** Source texts: what the button says, also once the link is copied, and what the link is called. */
  copy: string
  copied: string
  name: string
}

/** Copies a link, and shows it for copying by hand when the clipboard refuses. */
export function CopyLink({ link, copy, copied, name }: CopyLinkProps) {
  // A link that has changed meanwhile counts neither as copied nor as refused.
  const [last, setLast] = useState({ link: '', state: '' as 'copying' | 'copied' | 'failed' | '' })
  const state = last.link === link ? last.state : ''

  async function run(): Promise<void> {
    setLast({ link, state: 'copying' })
    const ended = await copyText(link).then(
      () => 'copied' as const,
      () => 'failed' as const,
    )
    setLast({ link, state: ended })
  }

  return (
    <div className="link-copy">
      <Button
        icon={state === 'copied' ? 'check' : 'copy'}
        disabled={!link || last.state === 'copying'}
        onClick={() => void run()}
      >
        {t({ copying: '正在复制…', copied, failed: copy, '': copy }[state])}
      </Button>
      <p className="note" role="status">
        {state === 'copied' && t('链接已复制，可粘贴分享')}
      </p>
      {state === 'failed' && (
        <>
          <p role="alert">{t('复制失败，请选择下方链接手动复制')}</p>
          <TextField
            readOnly
            aria-label={t(name)}
            value={link}
            onChange={() => {}}
            onFocus={(event) => event.target.select()}
          />
        </>
      )}
    </div>
  )
}
