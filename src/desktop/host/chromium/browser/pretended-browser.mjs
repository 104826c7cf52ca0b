// Stands for a browser in tests: `node pretended-browser.mjs PLAN` and the flags of a browser.
import { createReadStream, createWriteStream } from 'node:fs'

const [plan, ...flags] = process.argv.slice(2)
const output = createWriteStream(null, { fd: 4 })
const send = (message) => output.write(`${JSON.stringify(message)}\0`)

function answer({ id, method }) {
  send({ id, result: {} })
  if (method === 'Browser.close') process.exit()
  if (method !== 'Target.setAutoAttach' || plan !== 'opens') return
  const url = flags.find((flag) => flag.startsWith('--app=')).slice('--app='.length)
  const targetInfo = { targetId: `page of ${process.pid}`, type: 'page', url }
  send({ method: 'Target.attachedToTarget', params: { sessionId: 'page', targetInfo } })
}

if (plan === 'ends') process.exit()
if (plan !== 'hangs') {
  let text = ''
  createReadStream(null, { fd: 3 }).on('data', (part) => {
    const messages = (text + part).split('\0')
    text = messages.pop()
    for (const message of messages) answer(JSON.parse(message))
  })
}
setInterval(() => {}, 1000)
