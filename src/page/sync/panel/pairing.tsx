import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useProSync } from '../use-sync'
import type { SyncChoice } from './choice'
import { DiscoveryButton } from './discovery-button'
import { NetworkIcon } from './network-icon'

const ROLES = [
  { role: 'host', title: '作为主机', detail: '从本机发出操作' },
  { role: 'follower', title: '跟随主机', detail: '选择主机并配对' },
] as const

export type OwnShow = ReturnType<ReturnType<typeof usePlayer>['sync']['ownShow']>

/** Before a session, or after one has failed: what this computer shall be, and to whom it belongs. */
export function Pairing({ choice, show }: { choice: SyncChoice; show: OwnShow }) {
  const { sync } = usePlayer()
  const { status, busy, networkBusy } = useProSync()
  const { role, setRole, host, canPair, target, code } = choice
  const isHost = role === 'host'
  const start = () => void sync.start(isHost ? { role } : { role, ...target, code: code.trim() })
  const label = busy ? '正在匹配演出…' : isHost ? '开启同步主机' : '启用跟随'
  const hint = isHost
    ? !show.ready && '请先选择演出，并等待全部音乐检查完成。'
    : !canPair &&
      (host.trim() === '' ? '请先选择一台已开启同步的主机。' : '输入主机当前的六位配对码后，即可启用跟随。')
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: two buttons, not a form */}
      <div role="group" aria-label={t('同步角色')} className="sync-roles">
        {ROLES.map((one) => (
          <button
            key={one.role}
            type="button"
            className="button"
            aria-pressed={role === one.role}
            onClick={() => setRole(one.role)}
          >
            <strong>{t(one.title)}</strong>
            <small>{t(one.detail)}</small>
          </button>
        ))}
      </div>
      {isHost ? <HostGuide /> : <FollowerForm choice={choice} />}
      <Button
        look="primary"
        busy={busy}
        disabled={busy || networkBusy !== null || !(isHost ? show.ready : canPair)}
        onClick={start}
      >
        {t(label)}
      </Button>
      {hint && <p className="note">{t(hint)}</p>}
      {status.role === 'follower' && (
        <Button onClick={() => void sync.stop()}>{t('退出跟随，继续本机播放')}</Button>
      )}
    </>
  )
}

const HostGuide = () => (
  <div className="sync-guide">
    <NetworkIcon />
    <div>
      <strong>{t('由这台电脑统一控制')}</strong>
      <p className="note">
        {t(
          '开启后，在其他电脑选择本机、输入配对码，再点击“启用跟随”。音乐相同时直接跟随；不同时可确认接收独立演出镜像。',
        )}
      </p>
    </div>
  </div>
)

function FollowerForm({ choice }: { choice: SyncChoice }) {
  const { manual, setManual, typedHost, typeHost, device, code, typeCode } = choice
  const name = manual ? typedHost || t('手动连接') : (device?.name ?? t('请在附近设备中选择一台主机'))
  return (
    <div className="sync-form">
      <p className="note">{t('选择主机 → 输入配对码 → 启用跟随')}</p>
      <p>
        <span className="soft">{t('连接主机')}</span> <strong>{name}</strong>
      </p>
      {!manual && <DiscoveryButton />}
      <CheckBox checked={manual} onChange={setManual}>
        {t('手动输入主机地址')}
      </CheckBox>
      {manual && (
        <label className="sync-field">
          {t('主机地址')}
          <input
            className="field"
            value={typedHost}
            placeholder="192.168.1.100:18949"
            autoComplete="off"
            spellCheck={false}
            onChange={(event) => typeHost(event.target.value)}
          />
        </label>
      )}
      <label className="sync-field">
        {t('主机上显示的配对码')}
        <input
          className="field sync-code figure"
          aria-label={t('配对码')}
          value={code}
          placeholder="000000"
          autoComplete="off"
          spellCheck={false}
          inputMode={manual ? 'text' : 'numeric'}
          maxLength={manual ? 32 : 6}
          onChange={(event) => typeCode(event.target.value)}
        />
      </label>
    </div>
  )
}
