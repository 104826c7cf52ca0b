import { find, make } from '../common/dom'

export interface Row {
  readonly element: HTMLElement
  say(detail: string): void
}

/** One more file on the page: its name, what is to be said of it, and room for a button. */
export function addRow(name: string, detail: string): Row {
  const element = make('li')
  const text = make('div')
  const line = make('span', '', detail)
  line.setAttribute('role', 'status')
  text.append(make('strong', '', name), line)
  element.append(text)
  find('#files').append(element)
  return {
    element,
    say(detail) {
      if (line.textContent !== detail) line.textContent = detail
    },
  }
}
