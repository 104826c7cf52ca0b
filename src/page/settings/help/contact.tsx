/*
 * Shows how to reach the developer, fed by the published developer info. With published codes it
 * draws one figure for each; with none it draws a QR code itself. Title and body likewise fall
 * back to built-in texts, so the section is never blank.
 */
import { DISPLAY_VERSION, EDITION, HOUSE_NAME, PROGRAM_NAME } from '#shared/text/product'
import { QrCode } from '../../controls/qr-code'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import './help.css'

const LABEL = '开发者微信二维码'

/** The way to the makers; before they have published one, what to name to them. */
export function DeveloperContact() {
  // Contact may be absent, or present without codes. Both give an empty list below, yet the text
  // still follows contact itself, so a published body can stand beside the fallback code.
  const { contact } = useObservable(usePlayer().online.developerInfo)
  const codes = contact?.qrs ?? []
  // Serves twice: with the version as plain text in the fallback code, and in capitals above the
  // heading.
  const product = `${PROGRAM_NAME} ${EDITION}`
  return (
    <section className="contact">
      <div className="contact-codes">
        {codes.map(({ name, imageDataUrl }) => (
          <figure key={imageDataUrl}>
            <img src={imageDataUrl} alt={name ? `${name} · ${t(LABEL)}` : t(LABEL)} draggable={false} />
            {name && <figcaption>{name}</figcaption>}
          </figure>
        ))}
        {codes.length === 0 && (
          <figure>
            <QrCode
              text={`${product} ${DISPLAY_VERSION}`}
              label={t('产品名称与版本')}
              width={180}
              quietZone={4}
            />
            <figcaption>{HOUSE_NAME}</figcaption>
          </figure>
        )}
      </div>
      {codes.length > 0 && <p className="note">{t('微信扫码联系开发者')}</p>}
      <div>
        <p className="eyebrow">{product.toUpperCase()}</p>
        <h2>{contact?.title || t('联系开发者 / 问题反馈')}</h2>
        <p className="published">
          {contact ? contact.body : t('使用中遇到问题需要反馈或需定制专用版本请联系开发者。')}
        </p>
      </div>
    </section>
  )
}
