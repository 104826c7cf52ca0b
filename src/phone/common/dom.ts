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
