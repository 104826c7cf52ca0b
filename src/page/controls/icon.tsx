import './icon.css'
import iconSprite from './icons.svg?raw'

export const ICON_NAMES = [
  'brand',
  'play',
  'pause',
  'stop',
  'previous',
  'next',
  'duck',
  'lock',
  'unlock',
  'export',
  'import',
  'full-screen',
  'minimise',
  'maximise',
  'close',
  'plus',
  'check',
  'some',
  'down',
  'up',
  'right',
  'left',
  'search',
  'edit',
  'delete',
  'grip',
  'settings',
  'speaker',
  'clock',
  'parent',
  'folder',
  'text-file',
  'open',
  'grid',
  'list',
  'sequence',
  'compact',
  'copy',
  'duplicate',
  'paste',
  'select-all',
  'reset',
  'bar',
  'monitor',
  'to-standby',
  'stop-after',
  'link',
  'disc',
  'record',
  'selected',
  'info',
  'failed',
  'interrupted',
  'waiting',
  'bold',
  'italic',
  'align-left',
  'align-center',
  'align-right',
] as const

export type IconName = (typeof ICON_NAMES)[number]

/** Puts the drawings into a document, once; each window that shows icons needs them. */
export function installIcons(target: Document): void {
  if (!target.getElementById('icon-play')) target.body.insertAdjacentHTML('afterbegin', iconSprite)
}

/** One drawing alone, for a document that shows no other yet. */
export function singleIcon(name: IconName): string {
  const [start] = /^<svg[^>]*>/.exec(iconSprite)!
  const [drawing] = new RegExp(`<symbol id="icon-${name}".*?</symbol>`, 's').exec(iconSprite)!
  return `${start}${drawing}</svg>`
}

/** Always beside a text or in a control with a name: an icon alone tells a screen reader nothing. */
export function Icon({ name, className = 'icon' }: { name: IconName; className?: string }) {
  return (
    <svg className={className} aria-hidden="true" focusable="false">
      <use href={`#icon-${name}`} />
    </svg>
  )
}
