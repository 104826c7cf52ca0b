/*
 * Shows the published developer info in a dialog: the body split into blocks, then a button for
 * each published link. Data comes from the player's observable, so a newer publication redraws an
 * open dialog. Links go through usePublishedLinks, whose failure message stands beneath them.
 */
import { Fragment } from 'react'
import { developerInfoBlocks, type InfoBlock } from '#shared/online/developer-layout'
import { DISPLAY_VERSION, EDITION, HOUSE_NAME, PROGRAM_NAME } from '#shared/text/product'
import { Dialog } from '../../controls/surfaces/dialog'
import { MARK, marked } from '../../marks'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import './help.css'
import { usePublishedLinks } from './published-links'

/** Who made the program. */
export function DeveloperInfoDialog({ onClose }: { onClose: () => void }) {
  // Revision 0 counts as nothing published and brings the built-in title. The body is judged apart
  // from it: an empty one shows the placeholder text whatever the revision.
  const { revision, title, body, links: published } = useObservable(usePlayer().online.developerInfo)
  const links = usePublishedLinks()
  return (
    <Dialog
      {...marked(MARK.developerInfoModal, MARK.keyExempt)}
      className="developer-info"
      eyebrow={`${PROGRAM_NAME.toUpperCase()} / DEVELOPER`}
      title={revision === 0 ? t('开发者信息') : title}
      stays
      firstFocus={(box) => box.querySelector('button')}
      onClose={onClose}
    >
      <div className="dialog-body">
        {body ? <Blocks blocks={developerInfoBlocks(body)} /> : <p>{t('暂未发布开发者信息')}</p>}
        {published.length > 0 && (
          <div className="published-links">
            {published.map(({ label, url }) => (
              <button key={url + label} type="button" className="button" onClick={() => links.open(url)}>
                {label} ↗
              </button>
            ))}
          </div>
        )}
        {links.failure}
      </div>
      <footer className="note">
        {HOUSE_NAME} · {PROGRAM_NAME} {EDITION} {DISPLAY_VERSION}
      </footer>
    </Dialog>
  )
}

function Blocks({ blocks }: { blocks: readonly InfoBlock[] }) {
  // Blocks carry no id, so their place serves as the key. That suffices because the elements keep
  // no state of their own.
  return blocks.map((block, at) => {
    const key = `${at}`
    if (block.kind === 'company') return <h2 key={key}>{block.text}</h2>
    if (block.kind === 'paragraph') {
      return (
        <p key={key} className="published">
          {block.text}
        </p>
      )
    }
    // Whatever is neither company nor paragraph is drawn as a team list. A new kind of block needs
    // its own branch above, unless it also has people.
    return (
      <dl key={key} className="team">
        {block.people.map(({ role, names }) => (
          <Fragment key={role + names}>
            <dt>{role}</dt>
            <dd>{names.join('　')}</dd>
          </Fragment>
        ))}
      </dl>
    )
  })
}
