// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import { create, type NoticeComposer } from './composer'

let launcher: HTMLButtonElement
let composer: NoticeComposer
let sent: Record<string, unknown>[]
let answer: () => Promise<unknown>

beforeEach(() => {
  localStorage.clear()
  document.body.innerHTML = ''
  launcher = document.createElement('button')
  document.body.append(launcher)
  sent = []
  answer = async () => {}
  composer = create({
    button: launcher,
    language: () => 'en',
    request(action) {
      sent.push({ ...action })
      return answer()
    },
  })
  composer.update({ canSendNotice: true, online: true, activeNotice: null })
  launcher.click()
})

const dialog = () => document.querySelector('dialog')!
const press = async (name: string) => {
  Array.from(dialog().querySelectorAll('button'), (button) => button.textContent === name && button.click())
  await new Promise((done) => setTimeout(done))
}
const write = (text: string) => {
  const field = dialog().querySelector('textarea')!
  field.value = text
  field.dispatchEvent(new Event('input'))
}
const status = () => dialog().querySelector('[role="status"]')!.textContent

test('sends a notice with its time, under a name that this phone keeps', async () => {
  const name = dialog().querySelector('input')!
  name.value = ' Sound\u202e desk '
  write(' Five minutes ')
  await press('Until cleared')
  await press('Send notice')
  expect(sent).toMatchObject([
    { type: 'notice-send', text: 'Five minutes', durationMs: null, senderName: 'Sound desk' },
  ])
  expect(status()).toBe('Notice sent')
  expect(localStorage.getItem('ombrix-notice-sender-name-v1')).toBe('Sound desk')
  await press('Clear notice')
  expect(sent[1]).toMatchObject({ type: 'notice-clear' })
})

test('what may have arrived is repeated under its own name, so that it is carried out once', async () => {
  answer = () => Promise.reject(new Error('time is over'))
  write('Doors')
  await press('Send notice')
  expect(status()).toContain('Not confirmed')
  expect(dialog().querySelector('textarea')!.value).toBe('Doors')
  await press('Send notice')
  expect(sent[1]!.id).toBe(sent[0]!.id)
  write('Doors!')
  await press('Send notice')
  expect(sent[2]!.id).not.toBe(sent[0]!.id)
  answer = () => Promise.reject(Object.assign(new Error('refused'), { status: 409 }))
  await press('Send notice')
  await press('Send notice')
  expect(sent[4]!.id).not.toBe(sent[3]!.id)
})

test('sends nothing that is empty or can’t arrive, and closes when notices are no longer taken', async () => {
  await press('Send notice')
  expect(status()).toBe('Enter a notice first')
  expect(dialog().open).toBe(true)
  composer.update({ canSendNotice: false, online: true, activeNotice: null })
  expect([dialog().open, launcher.hidden, sent]).toEqual([false, true, []])
})
