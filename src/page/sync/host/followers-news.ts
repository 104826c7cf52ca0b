import { defaultName, t } from '../../text/i18n'
import type { Session } from '../session'

/** Tells the operator of a host when followers are gone, and when they wait because he has opened another show. */
export function tellOfFollowers({ player, scope, status, onStatus, watchShow }: Session): void {
  const { library, ops } = player
  const names = () => status().peers.map(({ name }) => name)
  let followers = names()
  let open = library.activeProject()
  /** The show that followers have joined. */
  let joined = open

  const follow = () => {
    const now = names()
    const left = [...now]
    const gone = followers.filter((name) => {
      const at = left.indexOf(name)
      if (at >= 0) left.splice(at, 1)
      return at < 0
    })
    if (now.length > followers.length) joined = open
    followers = now
    if (gone.length > 0) ops.notify(t('跟随机“{0}”已断开', [gone.join(' / ')]), 'error')
  }
  scope.add(onStatus(follow))
  scope.add(
    watchShow(() => {
      const before = open
      open = library.activeProject()
      if (followers.length === 0 || !joined || before?.id !== joined.id || open?.id === joined.id) return
      ops.notify(t('跟随机继续播放当前音乐，切回“{0}”后恢复跟随', [defaultName(joined.name)]))
    }),
  )
}
