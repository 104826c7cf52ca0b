import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { readCode } from '../testing/photograph'
import { QrCode } from './qr-code'

test('a code is read back as the text, Chinese included', () => {
  const link = 'http://192.168.1.20:38217/r/#key=Zm9vYmFyYmF6cXV4&name=主控台'
  const markup = renderToStaticMarkup(<QrCode text={link} label="" width={288} quietZone={3} />)
  expect(readCode(markup)).toBe(link)
})
