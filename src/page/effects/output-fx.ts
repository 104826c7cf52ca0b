import { normalizeOutputFx, type OutputFx } from '#shared/audio/output-fx'
import { type Observable, observable } from '#shared/observable'
import { FROM_HOST } from '../player/following/refusals'
import type { Player } from '../player/player'
import { createSettings } from '../settings/stored-settings'
import type { EffectId, FxEdit } from './rack/registry'

/** The effects of the programme output, and the panels that are open for them. */
export interface OutputEffects {
  readonly outputFx: Observable<OutputFx>
  /** In the order in which they were opened. */
  readonly openEffects: Observable<readonly EffectId[]>
  /** The panel that was asked for last, another record each time: it comes to the front. */
  readonly askedFor: Observable<{ readonly id: EffectId } | null>
  /** Heard at once, and saved behind it. */
  changeOutputFx(edit: FxEdit): void
  openEffect(id: EffectId): void
  /** The panel only: the effect goes on sounding. */
  closeEffect(id: EffectId): void
}

export function createOutputFx(player: Player): OutputEffects {
  const { engine, guards, ops, scope } = player
  const settings = createSettings(player, {
    key: 'outputFx',
    normalise: normalizeOutputFx,
    texts: {
      // An ordinary browser may have forgotten them: that is no failure.
      notRead: player.desktop ? '输出 FX 设置读取失败，已使用旁通默认值' : '',
      notSaved: '输出 FX 设置保存失败',
    },
    browser: { storedAs: 'ombrix.pro.output-fx.v1' },
    saveBehind: player,
  })
  const outputFx = observable(settings.state.get().value)
  const openEffects = observable<readonly EffectId[]>([])
  const askedFor = observable<{ readonly id: EffectId } | null>(null)

  let told = ''
  const follow = () => {
    const { value, error } = settings.state.get()
    outputFx.set(value)
    if (error && error !== told) ops.notify(error, 'error')
    told = error
  }
  scope.add(outputFx.subscribe(() => engine.setOutputFx(outputFx.get())))
  scope.add(settings.state.subscribe(follow))
  scope.add(() => settings.dispose())

  return {
    outputFx,
    openEffects,
    askedFor,
    changeOutputFx(edit) {
      if (guards.effects()) ops.notify(FROM_HOST)
      else void settings.change(edit(outputFx.get()))
    },
    openEffect(id) {
      askedFor.set({ id })
      if (!openEffects.get().includes(id)) openEffects.set([...openEffects.get(), id])
      ops.closeSupport()
    },
    closeEffect: (id) => openEffects.set(openEffects.get().filter((open) => open !== id)),
  }
}
