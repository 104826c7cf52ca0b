/*
 * Holds the line parser and the block builder to exact results: which lines count as a role with
 * names, and how a whole text is split around them.
 */
import { expect, test } from 'vitest'
import { developerInfoBlocks, person } from './developer-layout'

// The last two fail on the limits: nine names where eight may stand, and a name of 41 characters
// where 40 may.
test.each([
  ['产品经理：周一', { role: '产品经理', names: ['周一'] }],
  [' 开发 吴二/郑三 ', { role: '开发', names: ['吴二', '郑三'] }],
  ['qa: Ann, Ben | Cy', { role: 'qa', names: ['Ann', 'Ben', 'Cy'] }],
  ['开发者的话', undefined],
  ['设计：', undefined],
  [`设计：${'甲、'.repeat(9)}`, undefined],
  [`设计：${'甲'.repeat(41)}`, undefined],
])('%s', (line, expected) => {
  expect(person(line)).toEqual(expected)
})

test('a company stands above its people, and texts between them part them', () => {
  const company = '霁川乐屿科技有限公司'
  // An empty line ends a paragraph but not a team, so both people stay together.
  const blocks = developerInfoBlocks(
    `${company}\r\n产品经理：周一\n\n开发 吴二\n为现场而做\n也为你\n测试：王四\n`,
  )
  expect(blocks).toEqual([
    { kind: 'company', text: company },
    {
      kind: 'team',
      people: [
        { role: '产品经理', names: ['周一'] },
        { role: '开发', names: ['吴二'] },
      ],
    },
    { kind: 'paragraph', text: '为现场而做\n也为你' },
    { kind: 'team', people: [{ role: '测试', names: ['王四'] }] },
  ])
  // One person is too few for a layout, and the text comes back with its leading space.
  const other = ` ${company}\n产品经理：周一`
  expect(developerInfoBlocks(other)).toEqual([{ kind: 'paragraph', text: other }])
})
