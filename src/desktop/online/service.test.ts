import { expect, test } from 'vitest'
import { createFakeHost } from '../host/fake'
import { serviceAddress } from './service'

const address = (packaged: boolean, named?: string, built?: string) =>
  serviceAddress({ host: createFakeHost({ packaged }).host, environment: { OMBRIX_SERVICE: named } }, built)

test.each([
  ['https://Service.example/', 'https://service.example'],
  ['https://service.example/player/', 'https://service.example/player'],
  ['http://127.0.0.1:4100', 'http://127.0.0.1:4100'],
  ['http://[::1]:4100/', 'http://[::1]:4100'],
  ['http://127.0.0.1.service.example', null],
  ['http://service.example', null],
  ['ftp://localhost', null],
  ['https://user:secret@service.example', null],
  ['service.example', null],
  ['', null],
  [undefined, null],
])('a development run that is told %s asks %s', (named, expected) => {
  expect(address(false, named)).toBe(expected)
})

test('an installed program asks the address of its build, over HTTPS, whatever it is told', () => {
  expect(address(true, 'https://elsewhere.example', 'https://service.example')).toBe(
    'https://service.example',
  )
  expect(address(true, 'https://elsewhere.example')).toBeNull()
  expect(address(true, undefined, 'http://localhost:4100')).toBeNull()
})
