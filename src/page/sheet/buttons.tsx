import { Button, type ButtonProps } from '../controls/button'
import { words } from './words'

const STATES = [
  ['平常', 'At rest', {}],
  ['指针经过', 'Pointer over it', { className: 'hovered' }],
  ['按下', 'Held down', { className: 'held' }],
  ['键盘焦点', 'Focus by Tab', { className: 'focused' }],
  ['不可用', 'Unavailable', { disabled: true }],
  ['进行中', 'Busy', { busy: true }],
] as const satisfies readonly (readonly [string, string, ButtonProps])[]

export function Buttons() {
  const rows: { key: string; props: ButtonProps; text?: string; states: number; busy?: string }[] = [
    {
      key: 'plain',
      props: {},
      text: words('复制', 'Copy'),
      states: 6,
      busy: words('正在导出…', 'Exporting…'),
    },
    {
      key: 'primary',
      props: { look: 'primary' },
      text: words('保存', 'Save'),
      states: 6,
      busy: words('保存中', 'Saving'),
    },
    { key: 'quiet', props: { look: 'quiet', icon: 'export' }, text: words('导出', 'Export'), states: 5 },
    { key: 'danger', props: { look: 'danger' }, text: words('删除', 'Delete'), states: 5 },
    { key: 'icon', props: { icon: 'edit', label: words('编辑', 'Edit') }, states: 5 },
  ]
  return (
    <section className="block">
      <h2>{words('按钮', 'Buttons')}</h2>
      <div className="states">
        {STATES.map(([chinese, english]) => (
          <span key={english}>{words(chinese, english)}</span>
        ))}
        {rows.map(({ key, props, text, states, busy }) =>
          STATES.map(([, english, state], at) =>
            at < states ? (
              <Button key={key + english} {...props} {...state}>
                {at === 5 ? busy : text}
              </Button>
            ) : (
              <span key={key + english} />
            ),
          ),
        )}
        <Button look="quiet" icon="lock" pressed>
          {words('演出锁', 'Show Lock')}
        </Button>
        <Button icon="duck" pressed>
          25%
        </Button>
      </div>
    </section>
  )
}
