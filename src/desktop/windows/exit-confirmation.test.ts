/*
 * Puts the exit question to a fake host whose queued choices stand in for button presses.
 */
import { expect, test } from 'vitest'
import { createFakeHost } from '../host/fake'
import { showExitConfirmation } from './exit-confirmation'

test('only the confirming button ends the session, and a lost parent asks nothing', async () => {
  const fake = createFakeHost()
  const parent = fake.open({
    title: '',
    width: 800,
    height: 600,
    minWidth: 0,
    minHeight: 0,
    background: '#000',
  })
  const ask = () =>
    showExitConfirmation(fake.host.dialogs, { parent, theme: 'dark', locale: 'en', locked: true })
  // The three calls take these answers in order; null is an answer without a button and counts as
  // staying.
  fake.choices.push('confirm', 'cancel', null)
  expect([await ask(), await ask(), await ask()]).toEqual([true, false, false])
  expect(fake.calls[0]?.[1]).toMatchObject({
    title: 'Confirm exit',
    background: '#11251d',
    html: expect.stringContaining('SHOW LOCK IS ON'),
  })
  parent.destroy()
  // Although a confirmation is queued, the destroyed parent makes the function return before it
  // asks.
  fake.choices.push('confirm')
  expect(await ask()).toBe(false)
})
