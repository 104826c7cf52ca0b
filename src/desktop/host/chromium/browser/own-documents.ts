import { escapeHtml } from '#shared/text/escape-html'

/** A document of ours that comes from no server. */
export const documentAddress = (html: string) => `data:text/html;charset=utf-8,${encodeURIComponent(html)}`

/** Fills a window until its page is there. */
export const blankAddress = ({ title, background }: { title: string; background: string }) =>
  documentAddress(`<!doctype html><title>${escapeHtml(title)}</title><html style="background:${background}">`)
