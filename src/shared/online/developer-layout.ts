/** How the text about the makers is laid out: published as plain lines, recognised by their form. */

export interface PersonLine {
  readonly role: string
  readonly names: readonly string[]
}

export type InfoBlock =
  | { readonly kind: 'company'; readonly text: string }
  | { readonly kind: 'team'; readonly people: readonly PersonLine[] }
  | { readonly kind: 'paragraph'; readonly text: string }

/** The longer of two roles with one beginning stands first. */
const ROLES = [
  ...['产品经理', '产品设计', '产品', '软件开发', '开发', '前端开发', '前端', '后端开发', '后端'],
  ...['财务', '美工', '视觉设计', '设计', '测试', '运营', '技术支持'],
  ...['Product', 'Engineering', 'Frontend', 'Backend', 'Finance', 'Design', 'Support', 'QA'],
]
const ROLE = new RegExp(`^(${ROLES.join('|')})(?:\\s*[:：]\\s*|[ \\t]+)(.+)$`, 'i')
const BETWEEN_NAMES = /\s*[/／、,，|｜]\s*/
const COMPANY = /(?:公司|Company|Limited|LLC|Inc)\.?$|Co\.,?\s*Ltd\.?$/i

/** "开发：甲 / 乙" and its like. */
export function person(line: string): PersonLine | undefined {
  const [, role, rest] = ROLE.exec(line.trim()) ?? []
  if (!role || !rest) return undefined
  const names = rest
    .split(BETWEEN_NAMES)
    .map((name) => name.trim())
    .filter(Boolean)
  const usable = names.length > 0 && names.length <= 8 && names.every((name) => name.length <= 40)
  return usable ? { role, names } : undefined
}

/** A company with its people, where the text has that form; else the text as it is. */
export function developerInfoBlocks(body: string): readonly InfoBlock[] {
  const lines = body.trim().split(/\r?\n/)
  const first = lines[0]!.trim()
  const people = lines.filter(person).length
  if (first.length > 100 || !COMPANY.test(first) || people < 2) return [{ kind: 'paragraph', text: body }]

  const blocks: InfoBlock[] = [{ kind: 'company', text: first }]
  let team: PersonLine[] = []
  let paragraph: string[] = []
  const closeParagraph = () => {
    if (paragraph.length > 0) blocks.push({ kind: 'paragraph', text: paragraph.join('\n') })
    paragraph = []
  }
  const closeTeam = () => {
    if (team.length > 0) blocks.push({ kind: 'team', people: team })
    team = []
  }
  for (const line of lines.slice(1)) {
    const member = person(line)
    if (member) {
      closeParagraph()
      team.push(member)
    } else if (line.trim() === '') {
      closeParagraph()
    } else {
      closeTeam()
      paragraph.push(line)
    }
  }
  closeParagraph()
  closeTeam()
  return blocks
}
