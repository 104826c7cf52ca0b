import type { Phrase } from '#shared/editing/quick-phrases'
import { type Observable, observable } from '#shared/observable'
import type { Scope } from '#shared/scope'
import {
  getCueQuickPhrases,
  loadCueQuickPhrases,
  subscribeCueQuickPhrases,
} from '../../editing/phrases/store'

const NOT_READ = '本机词库读取失败，快捷词条暂未同步；音乐同步继续。'

/** The phrases of this computer, which a host sends along with its show; null until they are known. */
export function readPhrases(
  life: Scope,
  warn: (message: string, isOn: boolean) => void,
): Observable<readonly Phrase[] | null> {
  const phrases = observable<readonly Phrase[] | null>(null)
  const take = () => {
    if (life.ended) return
    const { phrases: own } = getCueQuickPhrases()
    if (JSON.stringify(own) !== JSON.stringify(phrases.get())) phrases.set(own)
    warn(NOT_READ, false)
  }
  life.add(subscribeCueQuickPhrases(take))
  loadCueQuickPhrases().then(take, () => {
    if (!life.ended) warn(NOT_READ, true)
  })
  return phrases
}
