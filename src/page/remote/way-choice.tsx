import '../controls/button-groups.css'
import './way-choice.css'
import { Button } from '../controls/button'
import { t } from '../text/i18n'

interface WayChoiceProps {
  /** A source text. */
  label?: string
  internet: boolean
  onChoose: (internet: boolean) => void
}

/** By which road phones come: through the hall's own network, or from anywhere. */
export function WayChoice({ label = '远程连接方式', internet, onChoose }: WayChoiceProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: two buttons, not a form
    <div role="group" aria-label={t(label)} className="segments way-choice">
      <Button pressed={!internet} onClick={() => onChoose(false)}>
        {t('局域网')}
      </Button>
      <Button pressed={internet} onClick={() => onChoose(true)}>
        {t('互联网')}
      </Button>
    </div>
  )
}
