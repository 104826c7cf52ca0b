import type { Page } from 'playwright-core'
import type { SongMode, SongTransferState } from '../../src/shared/songs/records'

export const songStatus = (page: Page): Promise<SongTransferState> =>
  page.evaluate(() => window.ombrixSongTransfer!.status())

/** The link that the panel shows as a code; empty on a machine without a network. */
export async function invitationOf(page: Page, mode: SongMode): Promise<string> {
  return (await songStatus(page))[mode]?.urls[0] ?? ''
}

/** Sends a song as a phone's page does, without its page. */
export async function sendSong(link: string, name: string, content: Uint8Array<ArrayBuffer>) {
  const { origin, hash } = new URL(link)
  const headers = {
    Authorization: `Bearer ${hash.split('=')[1]}`,
    'X-Song-Name': encodeURIComponent(name),
    'Content-Type': 'application/octet-stream',
  }
  const response = await fetch(`${origin}/upload`, { method: 'POST', headers, body: content })
  if (response.status !== 201) throw new Error(await response.text())
}
