import { Icon } from '../../controls/icon'
import { t } from '../../text/i18n'
import './drop-overlay.css'

/** Says what a drop would do. The pointer goes through it: what lies below decides where the music lands. */
export function DropOverlay({ importing }: { importing: boolean }) {
  return (
    <div className={importing ? 'drop-overlay busy' : 'drop-overlay'} role="status">
      <div className="drop-hint">
        <Icon name={importing ? 'waiting' : 'plus'} />
        <strong>{t(importing ? '正在导入素材，请等待本次导入完成' : '松开以导入文件')}</strong>
        <span>
          {t(
            importing
              ? '完成后可继续拖入新的文件或文件夹'
              : '音乐可拖到卡片位置插入；.ombrix 演出包将打开导入预览',
          )}
        </span>
      </div>
    </div>
  )
}
