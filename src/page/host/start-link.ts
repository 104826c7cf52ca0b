import { createCarrier } from './carrier'
import { createLink, type LinkStart } from './link'

/** What the host writes around this script: the start values, and a place for the link. */
declare const linkStart: LinkStart
declare function takeLink(link: ReturnType<typeof createLink>): void

takeLink(createLink(linkStart, createCarrier))
