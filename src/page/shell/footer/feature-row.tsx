import { Button } from '../../controls/button'
import { FEATURES, type Feature } from '../../features'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import './feature-row.css'

/** The features that the operator keeps at hand. */
export function ProFooterShortcuts({ features = FEATURES }: { features?: readonly Feature[] }) {
  const { footerShortcuts } = useUiPreferences()
  if (features.length === 0) return null
  const shown = features.filter(({ id }) => footerShortcuts[id])
  const hidden = features.filter(({ id }) => !footerShortcuts[id])
  return (
    <nav className="feature-row" aria-label={t('专业功能快捷入口')}>
      {shown.length > 0 && <span className="eyebrow">PRO</span>}
      {shown.map((feature) => (
        <span key={feature.id} className="feature">
          <FeatureButton feature={feature} />
          {feature.beside && <feature.beside />}
        </span>
      ))}
      {hidden.map((feature) => feature.beside && <feature.beside key={feature.id} />)}
    </nav>
  )
}

function FeatureButton({ feature }: { feature: Feature }) {
  const program = usePlayer()
  const on = feature.useOn()
  return (
    <Button
      look="quiet"
      dense
      className={on ? 'on' : undefined}
      onClick={() => (feature.open ? feature.open(program) : program.ops.openProSettings(feature.id))}
    >
      {feature.state ? <feature.state /> : t(feature.label)}
    </Button>
  )
}
