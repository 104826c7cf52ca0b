import type { TransferPhase } from '#shared/packages/records'
import { usePlayer, usePlayerState } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { useObservable } from '../use-observable'
import { OperationProgress } from './operation-progress'

const PHASES: Readonly<Record<TransferPhase, string>> = {
  preparing: '正在检查演出与音乐素材…',
  packing: '正在打包音乐素材…',
  unpacking: '正在解压演出包…',
  checking: '正在检查音乐与编排…',
  extracting: '正在提取音乐素材…',
  copying: '正在保存本地音乐…',
  finishing: '正在完成演出编排…',
}
const COPYING = '正在复制音频文件，不会重新压缩或转码…'
const FOLDER_PHASES: Partial<Record<TransferPhase, string>> = {
  preparing: '正在检查原始音乐与当前使用的变调副本…',
  finishing: '正在完成音乐文件夹…',
}

const PANELS = {
  folder: {
    title: '正在导出音乐文件夹',
    operation: 'export',
    hideAction: 'text',
    before: '请选择保存位置，随后开始导出音乐文件夹…',
    phase: (phase: TransferPhase) => FOLDER_PHASES[phase] ?? COPYING,
  },
  export: {
    title: '正在导出演出',
    operation: 'export',
    hideAction: 'text',
    before: '请选择保存位置，随后开始打包…',
    phase: (phase: TransferPhase) => PHASES[phase],
  },
  import: {
    title: '正在导入演出',
    operation: 'import',
    hideAction: 'icon',
    before: '请选择演出包，随后开始导入…',
    phase: (phase: TransferPhase) => PHASES[phase],
  },
} as const

/** How far the running export or import is. */
export function TransferProgress() {
  useUiPreferences()
  const { packages } = usePlayer()
  const { work, hidden, progress: latest, canceling, cancelConfirming } = useObservable(packages.state)
  const sounds = usePlayerState((state) => state.playingIds.length > 0)
  if (!work || work === 'preview' || hidden) return null
  const { title, operation, hideAction, before, phase } = PANELS[work]
  const progress = latest?.operation === operation ? latest : null
  const { done, total } = progress ?? {}
  const tooLate = latest?.cancellable === false && !canceling
  return (
    <OperationProgress
      title={title}
      message={progress ? phase(progress.phase) : before}
      progress={done !== undefined && total !== undefined ? { done, total } : undefined}
      hideAction={hideAction}
      onClose={() => packages.setHidden(true)}
      onCancel={tooLate ? undefined : packages.cancelPackageTransfer}
      canceling={canceling}
      cancelConfirming={cancelConfirming}
      playbackProtected={sounds && latest?.playbackProtected === true}
    />
  )
}
