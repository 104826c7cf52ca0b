import { useRef, useState } from 'react'
import { Button } from '../controls/button'
import { PanelErrorBoundary } from '../controls/failures/panel-error-boundary'
import { FormDialog } from '../controls/surfaces/form-dialog'
import { Menu, MenuItem } from '../controls/surfaces/menu'
import { Notice } from '../controls/surfaces/notice'
import { Popover } from '../controls/surfaces/popover'
import { useFloatingPanelDrag } from '../windows/use-floating-panel-drag'
import { words } from './words'

export function Surfaces() {
  const [open, setOpen] = useState<'menu' | 'popover' | 'dialog' | null>(null)
  const [busy, setBusy] = useState(false)
  const close = () => setOpen(null)
  const menu = useRef<HTMLButtonElement>(null)
  const popover = useRef<HTMLButtonElement>(null)
  const toggle = (name: typeof open) => () => setOpen(open === name ? null : name)
  return (
    <section className="block">
      <h2>{words('菜单与提示', 'Menus and notices')}</h2>
      <div className="menu still">
        <p className="menu-heading">{words('排序', 'Sort')}</p>
        <MenuItem checked>{words('手动顺序', 'Manual order')}</MenuItem>
        <MenuItem className="hovered">{words('文件名 A–Z', 'File name A–Z')}</MenuItem>
        <MenuItem className="focused">{words('最新导入', 'Newest first')}</MenuItem>
        <MenuItem disabled>{words('时长从短到长', 'Duration: shortest first')}</MenuItem>
        <hr />
        <MenuItem danger icon="delete">
          {words('删除', 'Delete')}
        </MenuItem>
      </div>
      <div className="wrap">
        <Button ref={menu} aria-haspopup="menu" aria-expanded={open === 'menu'} onClick={toggle('menu')}>
          {words('菜单', 'Menu')}
        </Button>
        <Button ref={popover} aria-expanded={open === 'popover'} onClick={toggle('popover')}>
          {words('浮层', 'Popover')}
        </Button>
        <Button onClick={toggle('dialog')}>{words('对话框', 'Dialog')}</Button>
      </div>
      {open === 'menu' && (
        <Menu label={words('菜单', 'Menu')} place={menu} onClose={close}>
          <MenuItem icon="copy" onClick={close}>
            {words('复制', 'Copy')}
          </MenuItem>
          <MenuItem icon="delete" danger onClick={close}>
            {words('删除', 'Delete')}
          </MenuItem>
        </Menu>
      )}
      {open === 'popover' && (
        <Popover title={words('标记关联音乐', 'Marker-linked audio')} place={popover} onClose={close}>
          <p className="note">{words('主曲播放到标记时播放。', 'Plays when the marker is reached.')}</p>
        </Popover>
      )}
      {open === 'dialog' && (
        <FormDialog
          eyebrow={words('音乐列表', 'Tracks')}
          title={words('确认删除', 'Confirm deletion')}
          confirm={words('删除', 'Delete')}
          danger
          busy={busy}
          onConfirm={() => {
            setBusy(true)
            setTimeout(() => setBusy(false), 3000)
          }}
          onClose={close}
        >
          <p>{words('确认删除“开场音乐”吗？', 'Delete “Opening Music”?')}</p>
        </FormDialog>
      )}
      <Notice message={words('已复制 3 首音乐。', '3 tracks copied.')} onClose={close} />
      <Notice
        kind="error"
        message={words('1 项素材无法读取。', 'One file can’t be read.')}
        actionLabel={words('定位异常', 'Find error')}
        onAction={close}
        onClose={close}
      />
    </section>
  )
}

function Fragile({ broken }: { broken: boolean }) {
  if (broken) throw new Error('Made to fail on the sheet')
  return <p className="soft">{words('一切正常。', 'All is well.')}</p>
}

export function Failures() {
  const [broken, setBroken] = useState(true)
  return (
    <section className="block">
      <h2>{words('失败的面板', 'A panel that failed')}</h2>
      <PanelErrorBoundary name="音乐列表" resetKey={broken}>
        <Fragile broken={broken} />
      </PanelErrorBoundary>
      <Button onClick={() => setBroken(!broken)}>{words('损坏 / 修复', 'Break / mend')}</Button>
    </section>
  )
}

export function Tool() {
  const panel = useRef<HTMLDivElement>(null)
  const drag = useFloatingPanelDrag(panel, useRef({ x: 740, y: 640 }))
  return (
    <div ref={panel} className="floating-tool demo-tool">
      <header {...drag}>
        <strong>{words('浮动面板', 'Floating panel')}</strong>
        <Button look="quiet" dense icon="close" label="1" />
      </header>
      <p className="soft">{words('拖动标题栏。', 'Drag me by the title.')}</p>
    </div>
  )
}
