import { appendFileSync, existsSync } from 'node:fs'
import { askToBeOnTime } from '../../src/desktop/system/on-time'
import { serve } from '../../src/desktop/timecode/mtc/serve'

// The MIDI timecode program with one port, which writes the moment and the bytes of each message into a file.
const file = process.env.OMBRIX_MTC_FILE!

void askToBeOnTime()
serve({
  list: () => (existsSync(`${file}.pulled`) ? [] : [{ id: `alsa:${'0'.repeat(64)}`, name: 'Desk' }]),
  open: () => ({
    send(message) {
      appendFileSync(file, `${performance.timeOrigin + performance.now()} ${message.join(' ')}\n`)
    },
    connected: () => !existsSync(`${file}.pulled`),
    close: () => {},
  }),
})
