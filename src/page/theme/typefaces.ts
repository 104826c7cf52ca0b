/** Their list is long, and the first frame would wait for it. */
export function loadTypefaces({ head }: Document): void {
  const sheet = head.ownerDocument.createElement('link')
  sheet.rel = 'stylesheet'
  sheet.href = '/fonts/fonts.css'
  head.append(sheet)
}
