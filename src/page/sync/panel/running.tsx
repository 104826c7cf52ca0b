import type { SyncCapability } from '#shared/sync/capabilities'
import type { SyncContentState } from '#shared/sync/content'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { Progress } from '../../controls/progress'
import { useDerived, usePlayer } from '../../player/use-player'
import { defaultName, t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { describeFollowing, FOLLOW_TITLES, hasHost, playsAlong } from '../follow-state'
import { leavesOut, useProSync } from '../use-sync'
import { CopyButton } from './copy-button'
import { DiscoveryButton } from './discovery-button'
import { NetworkIcon } from './network-icon'

/** While this computer leads others, or follows one. */
export function Running({
  leftOut,
  onCopyFailed,
}: {
  leftOut: number
  onCopyFailed: (failed: boolean) => void
}) {
  const { sync } = usePlayer()
  const { status } = useProSync()
  const isHost = status.role === 'host'
  return (
    <>
      <h3>{t(isHost ? '本机正在控制同步' : '本机跟随主机')}</h3>
      {isHost ? <Leading leftOut={leftOut} onCopyFailed={onCopyFailed} /> : <Following leftOut={leftOut} />}
      <Button onClick={() => void sync.stop()}>
        {t(isHost ? '关闭同步，保留各机播放' : '退出跟随，继续本机播放')}
      </Button>
    </>
  )
}

/** Older followers go without some of it. */
const LIMITS: readonly (readonly [SyncCapability, string])[] = [
  ['track-channel-mode-v1', '部分跟随机版本较旧，声道处理暂不同步；更新全部跟随机后即可同步。'],
  ['track-standby-target-v1', '部分跟随机版本较旧，仍可跟随主机播放；多候场接管设置需更新全部跟随机后同步。'],
]

function Leading({ leftOut, onCopyFailed }: { leftOut: number; onCopyFailed: (failed: boolean) => void }) {
  const sync = useProSync()
  const { code = '', peers, peersPaused, peersWithoutMusic, addresses, discovery } = sync.status
  return (
    <>
      <div className="sync-own-code">
        <span className="soft">{t('配对码')}</span>
        <strong className="figure">{code}</strong>
        <CopyButton text={() => code} onFailed={onCopyFailed}>
          复制
        </CopyButton>
      </div>
      <p className="note">
        {t(
          discovery.enabled
            ? '在跟随机选择这台电脑，输入此六位配对码，再点击“启用跟随”。'
            : '跟随机的列表中还看不到这台电脑。请在两机开启局域网发现，或在跟随机输入下方的主机地址。',
        )}
      </p>
      <DiscoveryButton />
      {leftOut > 0 && (
        <p className="note" role="status">
          {t('{0} 首未就绪或已损坏的音乐暂不同步，其余音乐正常跟随。', [leftOut])}
        </p>
      )}
      {LIMITS.filter(([capability]) => leavesOut(capability)(sync)).map(([capability, text]) => (
        <p key={capability} className="note">
          {t(text)}
        </p>
      ))}
      <details>
        <summary>
          {t('查看主机地址')}
          <Icon name="down" />
        </summary>
        {addresses.map((address) => (
          <p key={address} className="figure">
            {address}
          </p>
        ))}
      </details>
      <p role="status">{t('已连接 {0} 台跟随机', [peers.length])}</p>
      {peers.length > 0 && (
        <ul className="sync-peers">
          {peers.map(({ name }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two computers may have one name
            <li key={at}>{name}</li>
          ))}
        </ul>
      )}
      {peersPaused > 0 && (
        <p className="note" role="status">
          {t('{0} 台跟随机已暂停跟随，主机切回它们跟随的演出后自动恢复。', [peersPaused])}
        </p>
      )}
      {peersWithoutMusic > 0 && (
        <p className="note" role="status">
          {t('{0} 台跟随机尚未收齐音乐，缺少的音乐收齐后才在那里播放。', [peersWithoutMusic])}
        </p>
      )}
    </>
  )
}

function Following({ leftOut }: { leftOut: number }) {
  const { follow, status } = useProSync()
  const { projectBinding, content } = status
  const own = useDerived((derived) => derived.activeProject()?.name ?? '')
  const paused = follow === 'paused'
  const name = defaultName(projectBinding?.projectName || own)
  return (
    <>
      <div className="sync-guide">
        <NetworkIcon />
        <div>
          <strong>{t(follow === 'led' ? '跟随主机操作' : FOLLOW_TITLES[follow])}</strong>
          <p>{describeFollowing(paused ? 'led' : follow, name)}</p>
        </div>
      </div>
      {hasHost(follow) && (
        <>
          {paused ? <Paused name={name} /> : <Connected />}
          <p className="note">
            {t(
              '本次仅跟随配对时的演出。主机切换其他演出时暂停跟随，切回后自动恢复；需要跟随新演出，请先退出并重新配对。',
            )}
          </p>
        </>
      )}
      {playsAlong(follow) && leftOut > 0 && (
        <p className="note" role="status">
          {t('{0} 首未就绪或已损坏的音乐在本机没有声音，其余音乐正常跟随。', [leftOut])}
        </p>
      )}
      {!paused && content && <Mirror content={content} />}
      <PitchCopies />
    </>
  )
}

const Paused = ({ name }: { name: string }) => (
  <>
    <p>{t('主机已切换演出，跟随已暂停。')}</p>
    <p className="note">{t('本机当前音乐继续播放；主机切回「{0}」后自动恢复。', [name])}</p>
  </>
)

function Connected() {
  const { latencyMs } = useProSync().status
  return (
    <>
      <p>
        <span className="soft">{t('网络往返')}</span>{' '}
        <span className="figure">{latencyMs === null ? '—' : `${Math.round(latencyMs)} ms`}</span>
      </p>
      <p className="note">{t('淡入淡出、播放范围和变调等设置自动跟随。变调副本由本机在后台准备。')}</p>
    </>
  )
}

const MIRROR_TITLES: Partial<Record<SyncContentState['state'], string>> = {
  ready: '演出镜像已就绪',
  offered: '接收主机演出',
  failed: '接收未完成',
}

const MIB = 1024 ** 2

export function contentBytes(bytes: number): string {
  return bytes >= 1024 * MIB ? `${(bytes / 1024 / MIB).toFixed(1)} GB` : `${Math.ceil(bytes / MIB)} MB`
}

/** The host's show, which this computer lacks, or has had sent. */
function Mirror({ content }: { content: SyncContentState }) {
  const { sync } = usePlayer()
  const { state, name, message, trackCount, totalBytes, receivedBytes } = content
  const isComing = state === 'receiving' || state === 'applying'
  return (
    <div className="sync-mirror" role="status">
      <strong>{t(MIRROR_TITLES[state] ?? '正在准备演出镜像')}</strong>
      <p>{defaultName(name)}</p>
      <p className="note">{t(message)}</p>
      <p className="figure">
        {t('{0} 首音乐', [trackCount])} · {contentBytes(totalBytes)}
      </p>
      {isComing && (
        <>
          <Progress label={t('正在准备演出镜像')} value={(100 * receivedBytes) / Math.max(1, totalBytes)} />
          <p className="figure">
            {contentBytes(receivedBytes)} / {contentBytes(totalBytes)}
          </p>
        </>
      )}
      {state === 'offered' && (
        <p className="note">{t('将保存为本机独立演出镜像。原有演出不变，之后主机增删音乐会自动同步。')}</p>
      )}
      {(state === 'offered' || state === 'failed') && (
        <Button look="primary" onClick={() => void sync.acceptContent()}>
          {t(state === 'offered' ? '接收演出并启用跟随' : '重新接收')}
        </Button>
      )}
    </div>
  )
}

/** Music that this computer brings into the pitch of the host. */
function PitchCopies() {
  const { pitch } = usePlayer().sync
  const { pending, message, error } = useObservable(pitch.status)
  if (pending === 0) return null
  return (
    <div>
      <p role="status">{t(message)}</p>
      {error && (
        <>
          <p className="told error" role="alert">
            {t(error)}
          </p>
          <Button onClick={pitch.retry}>{t('重试准备变调副本')}</Button>
        </>
      )}
    </div>
  )
}
