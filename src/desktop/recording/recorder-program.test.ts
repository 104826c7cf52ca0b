import { expect, test } from 'vitest'
import { readOutputs } from './recorder-program'

test('of what a recorder lists only outputs get through', () => {
  const hall = { uid: 'hall', name: '大厅', isDefault: true }
  const listed = [{ ...hall, rate: 48_000 }, { uid: 7, name: '返送' }, null, { uid: 'side', name: '返送' }]
  expect(readOutputs(JSON.stringify(listed))).toEqual([hall, { uid: 'side', name: '返送', isDefault: false }])
  expect(() => readOutputs('{"error":"none"}')).toThrow()
})
