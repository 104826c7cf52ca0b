import { expect, test } from 'vitest'
import { bytesAt, withoutProgram } from './without-program'

test('a program is named as Windows reads it', () => {
  expect(withoutProgram(0x1234).toString('hex')).toBe('010000003412000001000000')
  expect(bytesAt(0x7fff_0000_1000n, 12).toString('hex')).toBe(
    '4100000000000000' + '0c00000000000000' + '00100000ff7f0000',
  )
})
