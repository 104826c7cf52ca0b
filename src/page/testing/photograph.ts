import decodeQR from 'qr/decode.js'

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

/** What a camera reads in the markup of a code. */
export const readCode = (markup: string): string => decodeQR(photograph(markup, 4))
