import { useState } from 'react'
import type { SyncDevice, SyncDiagnostics } from '#shared/sync/records'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { SwitchRow } from '../../controls/switch'
import { lanEndpointIp } from '../../lan/endpoint-ip'
import { LanFirewallAccess } from '../../lan/firewall-access'
import { usePlayer } from '../../player/use-player'
import { defaultName, t } from '../../text/i18n'
import { canBegin } from '../follow-state'
import { useProSync } from '../use-sync'
import type { SyncChoice } from './choice'
import { CopyButton } from './copy-button'
import { NetworkIcon } from './network-icon'

const ROLE_LABELS = { host: '同步主机', follower: '跟随机', off: '待配对' } as const

interface NetworkProps {
  choice: SyncChoice
  devices: readonly SyncDevice[]
  onCopyFailed: (failed: boolean) => void
}

/** Which computers are near, how this one is called there, and whether they reach each other. */
export function Network({ choice, devices, onCopyFailed }: NetworkProps) {
  const { sync, platform } = usePlayer()
  const { status, busy, networkBusy, networkError } = useProSync()
  const { discovery, role, addresses } = status
  const isFollower = role === 'follower' || (role === 'off' && choice.role === 'follower')
  const target = isFollower && choice.host.trim() !== '' ? choice.target : undefined
  const localAddress = !target && addresses.length === 1 ? lanEndpointIp(addresses[0]) : undefined
  return (
    <div className="sync-network">
      <SwitchRow
        title={t('局域网发现')}
        hint={t('查找同一网络中的电脑')}
        on={discovery.enabled}
        disabled={busy || networkBusy !== null}
        onChange={(enabled) => void sync.configure({ enabled })}
      />
      <OwnName stored={discovery.deviceName} busy={networkBusy !== null} />
      {discovery.enabled ? (
        <Nearby choice={choice} devices={devices} />
      ) : (
        <p className="note">{t('开启局域网发现，即可查找并选择同步主机。也可手动输入主机地址连接。')}</p>
      )}
      {discovery.error && <p role="status">{t(discovery.error)}</p>}
      <LanFirewallAccess
        source="sync"
        localAddress={localAddress}
        peerAddress={lanEndpointIp(target?.host)}
      />
      {platform !== 'win32' && <Check target={target} onCopyFailed={onCopyFailed} />}
      {networkError && (
        <p className="told error" role="alert">
          {t(networkError)}
        </p>
      )}
    </div>
  )
}

function OwnName({ stored, busy }: { stored: string; busy: boolean }) {
  const { sync } = usePlayer()
  const [edited, setEdited] = useState<string | null>(null)
  const name = edited ?? stored
  const wanted = name.trim()
  const save = async () => {
    if (await sync.configure({ deviceName: wanted })) setEdited(null)
  }
  return (
    <div className="sync-name">
      <label htmlFor="sync-device-name">{t('本机名称')}</label>
      <input
        id="sync-device-name"
        className="field"
        value={name}
        maxLength={60}
        autoComplete="off"
        placeholder={t('例如：主控台、舞台备机')}
        onChange={(event) => setEdited(event.target.value)}
      />
      <Button disabled={busy || wanted === '' || wanted === stored} onClick={() => void save()}>
        {t('保存名称')}
      </Button>
    </div>
  )
}

function Nearby({ choice, devices }: Pick<NetworkProps, 'choice' | 'devices'>) {
  const { sync } = usePlayer()
  const { status, follow, networkBusy } = useProSync()
  return (
    <div className="sync-nearby">
      <div className="row">
        <strong>
          {t('附近设备')} <span className="count">{devices.length}</span>
        </strong>
        <Button dense disabled={networkBusy !== null} onClick={() => void sync.refreshDiscovery()}>
          {t(networkBusy === 'discovery' ? '正在查找…' : '刷新')}
        </Button>
      </div>
      {devices.length === 0 && (
        <p className="note">{t('正在查找附近设备。请在另一台电脑上开启局域网发现。')}</p>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a list of buttons, not a form */}
      <div role="group" aria-label={t('附近设备')}>
        {devices.map((device) => (
          <button
            key={device.id}
            type="button"
            className="sync-device"
            aria-pressed={!choice.manual && choice.device === device}
            disabled={!canBegin(status.role, follow) || device.role !== 'host'}
            onClick={() => choice.pick(device)}
          >
            <NetworkIcon />
            <span>
              <strong className="cut">{device.name}</strong>
              <small className="cut">{defaultName(device.projectName) || t('尚未开启同步主机')}</small>
            </span>
            <span>
              <small className="figure">{device.host || device.addresses[0]}</small>
              <small>{t(ROLE_LABELS[device.role])}</small>
            </span>
          </button>
        ))}
      </div>
    </div>
  )
}

const MAC_REFUSALS = ['EHOSTUNREACH', 'EACCES', 'EPERM']

interface CheckProps {
  target: SyncChoice['target'] | undefined
  onCopyFailed: (failed: boolean) => void
}

function Check({ target, onCopyFailed }: CheckProps) {
  const { sync, platform } = usePlayer()
  const { status, busy, networkBusy, networkError } = useProSync()
  const { diagnostics, role, connected } = status
  const hasFailed = diagnostics.state === 'failed' || diagnostics.state === 'partial'
  const mayBeMac =
    platform === 'darwin' &&
    hasFailed &&
    diagnostics.checks.some(({ ok, code }) => !ok && MAC_REFUSALS.includes(code))
  const needsLook = networkError !== '' || hasFailed
  const summary = needsLook ? '需检查' : diagnostics.state === 'ready' ? '检测通过' : '连接帮助'
  return (
    <details className={needsLook ? 'sync-check needs-look' : 'sync-check'}>
      <summary>
        {t('同步主机连接检测')}
        <span className="soft">{t(summary)}</span>
        <Icon name="down" />
      </summary>
      <Button disabled={busy || networkBusy !== null} onClick={() => void sync.checkLan(target)}>
        {t(networkBusy === 'check' ? '正在检查…' : '检查局域网连接')}
      </Button>
      <p className="note">{t('请确认各机连接同一局域网；实际连接结果见下方检测。')}</p>
      {diagnostics.state !== 'idle' && (
        <div>
          <p role="status">{t(diagnostics.message)}</p>
          {mayBeMac && (
            <p className="note">
              {t(
                '此错误也可能与 macOS 本地网络权限、VPN 或安全软件的网络限制有关。请打开“系统设置 → 隐私与安全性 → 本地网络”，检查本次运行的专业版是否获准访问。正式版的权限不代表专业版；若列表没有专业版，请保留并反馈下方诊断信息。',
              )}{' '}
              {t('从终端启动时，列表中显示的是该终端。')}
            </p>
          )}
          <p className="figure">{t(diagnostics.target)}</p>
          {diagnostics.checks.length > 0 && (
            <Details {...{ diagnostics, onCopyFailed }} session={{ role, connected }} />
          )}
        </div>
      )}
    </details>
  )
}

interface DetailsProps {
  diagnostics: SyncDiagnostics
  session: object
  onCopyFailed: (failed: boolean) => void
}

function Details({ diagnostics, session, onCopyFailed }: DetailsProps) {
  const report = () => JSON.stringify({ version: 1, ...session, diagnostics }, null, 2)
  return (
    <details>
      <summary>
        {t('查看检测详情')}
        <Icon name="down" />
      </summary>
      {diagnostics.checks.map(({ ok, message, endpoint, code, httpStatus }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same step may have been tried twice
        <p key={at}>
          {ok ? '✓' : '!'} {t(message)}
          <small className="figure">
            {t(endpoint)} · {code}
            {httpStatus && ` · HTTP ${httpStatus}`}
          </small>
        </p>
      ))}
      <CopyButton text={report} onFailed={onCopyFailed}>
        复制诊断信息
      </CopyButton>
    </details>
  )
}
