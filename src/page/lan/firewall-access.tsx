import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { FirewallAnswer, FirewallQuestion, FirewallState } from '#shared/lan/bridge'
import { Button } from '../controls/button'
import { Dialog } from '../controls/surfaces/dialog'
import { MARK, marked } from '../marks'
import { t } from '../text/i18n'
import './firewall-access.css'

type Firewall = NonNullable<typeof window.ombrixLanFirewall>

type Finding = Omit<FirewallAnswer, 'state'> & { state: FirewallState | 'checking' }

const FINDINGS: Record<Finding['state'], string> = {
  checking: '正在检查…',
  'allow-rule': '当前网络有允许本软件入站连接的规则。',
  'block-rule': '当前网络有阻止本软件入站连接的规则。',
  'no-rule': '未找到本软件在当前网络的入站放行规则。',
  'firewall-off': '当前网络的 Windows 防火墙已关闭。',
  unknown: '无法确认当前网络的防火墙设置。',
}

/** On Windows, tells whether the firewall lets phones and other computers in; elsewhere it is not there. */
export function LanFirewallAccess(question: FirewallQuestion) {
  const firewall = window.ombrixLanFirewall
  // Another address is another question: what was found out no longer holds.
  return firewall && <Check key={JSON.stringify(question)} firewall={firewall} question={question} />
}

function Check({ firewall, question }: { firewall: Firewall; question: FirewallQuestion }) {
  const [finding, setFinding] = useState<Finding | null>(null)
  const turn = useRef(0)

  async function check(): Promise<void> {
    turn.current += 1
    const own = turn.current
    setFinding({ state: 'checking' })
    const answer = await firewall.check(question).catch(() => ({ state: 'unknown' as const }))
    if (own === turn.current) setFinding(answer)
  }

  function close(): void {
    turn.current += 1
    setFinding(null)
  }

  return (
    <>
      <Button onClick={() => void check()}>{t('检查局域网连接')}</Button>
      {finding && createPortal(<Findings {...{ firewall, finding }} onClose={close} />, document.body)}
    </>
  )
}

interface FindingsProps {
  firewall: Firewall
  finding: Finding
  onClose: () => void
}

function Findings({ firewall, finding: { state, listedAs }, onClose }: FindingsProps) {
  const [settings, setSettings] = useState<'idle' | 'opening' | 'requested' | 'failed'>('idle')
  const needsAdvice = settings !== 'idle' || (state !== 'checking' && state !== 'firewall-off')

  async function openSettings(): Promise<void> {
    setSettings('opening')
    const opened = await firewall.openSettings().catch(() => false)
    setSettings(opened ? 'requested' : 'failed')
  }

  return (
    <Dialog
      {...marked(MARK.firewallModal, MARK.keyExempt)}
      className="firewall-dialog"
      eyebrow="LAN"
      title={t('检查局域网连接')}
      onClose={onClose}
    >
      <div className="dialog-body">
        <p role="status">{t(FINDINGS[state])}</p>
        {settings === 'failed' && (
          <p role="alert">{t('未能打开防火墙设置，请从“控制面板 → 系统和安全 → Windows 防火墙”进入。')}</p>
        )}
        {needsAdvice && (
          <p className="note">
            {t(
              '如需放行，选择“允许应用或功能通过 Windows 防火墙”→“更改设置”，勾选本软件及当前网络，再点“确定”。',
            )}
            {listedAs && ` ${t('Windows 把本软件列为“{0}”。', [listedAs])}`}
          </p>
        )}
      </div>
      <footer>
        <Button disabled={settings === 'opening'} onClick={() => void openSettings()}>
          {t('打开防火墙设置')}
        </Button>
      </footer>
    </Dialog>
  )
}
