import decodeQR from 'qr/decode.js'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { QrCode } from './qr-code'

/** Takes a picture of the code, as a camera would, from its shapes. */
function photograph(markup: string, scale: number) {
  const size = Number(/viewBox="0 0 (\d+)/.exec(markup)![1]) * scale
  const data = new Uint8Array(size * size * 4).fill(255)
  for (const [, left, top] of markup.matchAll(/M(\d+) (\d+)h1v1/g)) {
    for (let y = 0; y < scale; y++) {
      for (let x = 0; x < scale; x++) {
        const at = ((Number(top) * scale + y) * size + Number(left) * scale + x) * 4
        data.fill(0, at, at + 3)
      }
    }
  }
  return { width: size, height: size, data }
}

test('a code is read back as the text, Chinese included', () => {
  const link = 'http://192.168.1.20:38217/r/#key=Zm9vYmFyYmF6cXV4&name=主控台'
  const markup = renderToStaticMarkup(<QrCode text={link} label="" width={288} quietZone={3} />)
  expect(decodeQR(photograph(markup, 4))).toBe(link)
})
