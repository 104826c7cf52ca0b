import type { Page } from 'playwright-core'

/** Drops files and folders of this computer on the window, as the operator does with the mouse. */
export async function dropFiles(
  page: Page,
  files: readonly string[],
  at = { x: 500, y: 400 },
): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const data = { items: [], files: [...files], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, ...at, data })
  }
  await session.detach()
}

/** Answers the next dialog for files with these, as real files of this computer. */
export async function chooseFiles(
  page: Page,
  files: readonly string[],
  open: () => Promise<unknown>,
): Promise<void> {
  const session = await page.context().newCDPSession(page)
  await session.send('Page.enable')
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true })
  const chosen = new Promise<void>((resolve, reject) => {
    session.once('Page.fileChooserOpened', ({ backendNodeId }) => {
      session
        .send('DOM.setFileInputFiles', { files: [...files], backendNodeId })
        .then(() => resolve(), reject)
    })
  })
  await open()
  await chosen
  await session.detach()
}
