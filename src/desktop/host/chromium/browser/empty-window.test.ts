import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../testing/folder'
import { emptyWindowTheme } from './empty-window'

test.runIf(process.platform === 'linux')(
  'a folder that takes no theme costs the colour, not the start',
  async () => {
    const folder = await temporaryFolder()
    const look = { scheme: 'dark', background: '#090909' } as const
    expect(emptyWindowTheme(folder, look)).toMatchObject({ GTK_THEME: 'ombrixlive:dark' })
    const file = join(folder, 'file')
    await writeFile(file, '')
    expect(emptyWindowTheme(file, look)).toEqual({ GTK_THEME: 'Adwaita:dark' })
  },
)
