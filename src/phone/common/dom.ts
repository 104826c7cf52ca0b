/** An element of the page's own markup; a page that lacks one is broken and says so at once. */
export function find<Kind extends Element = HTMLElement>(
  selector: string,
  within: ParentNode = document,
): Kind {
  const element = within.querySelector<Kind>(selector)
  if (!element) throw new Error(`The page has no ${selector}`)
  return element
}

export function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = '',
  text = '',
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag)
  if (className) element.className = className
  if (text) element.textContent = text
  return element
}

/** Pages repaint several times a second: what stands already is left alone, and with it the reader's selection. */
export function setText(node: Node, text: string): void {
  if (node.textContent !== text) node.textContent = text
}

/** Writes a data attribute, by which style sheets know a state. */
export function setFlag({ dataset }: HTMLElement, name: string, value: string | boolean): void {
  const text = String(value)
  if (dataset[name] !== text) dataset[name] = text
}

/** An empty or null value takes the attribute off. */
export function setAttribute(element: Element, name: string, value: string | boolean | null): void {
  const text = value === null || value === '' ? null : String(value)
  if (element.getAttribute(name) === text) return
  if (text === null) element.removeAttribute(name)
  else element.setAttribute(name, text)
}

export interface Entry {
  readonly value: string
  readonly text: string
  /** It stands there to be read. */
  readonly isNote?: boolean
}

/** Fills a list to choose from. An open list that was rebuilt would close under the finger. */
export function fillOptions(list: HTMLSelectElement, entries: readonly Entry[], value: string): void {
  const options = Array.from(list.options)
  if (options.length !== entries.length || entries.some((entry, at) => options[at]!.value !== entry.value)) {
    list.textContent = ''
    for (const { text, value: own, isNote } of entries) {
      const option = new Option(text, own)
      option.disabled = isNote === true
      list.append(option)
    }
  } else {
    for (const [at, entry] of entries.entries()) setText(options[at]!, entry.text)
  }
  if (list.value !== value) list.value = value
}
