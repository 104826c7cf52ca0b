import { normalizeControlConfig, type ProControlConfig } from '#shared/control/config'
import { type Observable, observable } from '#shared/observable'
import type { Stop } from '#shared/scope'
import type { Player } from '../player/player'
import { createSettings, type SettingsState } from '../settings/stored-settings'

/** What may change while timecode comes in or goes out. */
const FREE: ReadonlySet<string> = new Set<keyof ProControlConfig>([
  'timecodeEnabled',
  'bindings',
  'volumeMode',
  'volumeStep',
  'volumeReverse',
  'scrollMode',
  'scrollStep',
  'scrollReverse',
  'lossBehavior',
  'stopOnLoss',
])

export interface ControlSettings {
  readonly settings: Observable<SettingsState<ProControlConfig>>
  /**
   * In force at once, and saved behind it. While the fields of timecode are locked, a patch that names one of them
   * only switches timecode on or off.
   */
  change(patch: Partial<ProControlConfig>): void
  readonly locked: Observable<boolean>
  /** Locks the fields of timecode while the value is true. */
  lockWhile(busy: Observable<boolean>): Stop
}

export function createControlSettings(player: Player): ControlSettings {
  const settings = createSettings(player, {
    key: 'control',
    normalise: normalizeControlConfig,
    texts: {
      notRead: '专业控制设置读取失败，本次设置暂不覆盖原文件：{0}',
      notSaved: '专业控制设置保存失败：{0}',
    },
    browser: { storedAs: 'ombrix.pro.control.v1' },
    saveBehind: player,
  })
  player.scope.add(() => settings.dispose())

  const locked = observable(false)
  const busy = new Set<Observable<boolean>>()
  const update = () => locked.set([...busy].some((one) => one.get()))

  return {
    settings: settings.state,
    locked,
    change({ timecodeEnabled, ...patch }) {
      const { value } = settings.state.get()
      const refused = locked.get() && Object.keys(patch).some((field) => !FREE.has(field))
      const next = refused ? value : { ...value, ...patch }
      void settings.change(timecodeEnabled === undefined ? next : { ...next, timecodeEnabled })
    },
    lockWhile(source) {
      busy.add(source)
      const stop = source.subscribe(update)
      update()
      return () => {
        stop()
        busy.delete(source)
        update()
      }
    },
  }
}
