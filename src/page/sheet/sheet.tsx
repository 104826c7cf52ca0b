import './sheet.css'
import '../controls/place.css'
import { StatusDot } from '../controls/badge'
import { Icon } from '../controls/icon'
import { Progress } from '../controls/progress'
import { QrCode } from '../controls/qr-code'
import { useUiPreferences } from '../preferences/store'
import { UiPreferencesControls } from '../settings/appearance/ui-preferences-controls'
import { AppShell } from '../shell/app-shell'
import { Header } from '../shell/header'
import { Buttons } from './buttons'
import { Choices, Fields, Knobs, Marks } from './fields'
import { Failures, Surfaces, Tool } from './surfaces'
import { TextCards } from './text-cards'
import { words } from './words'

const GROUNDS =
  'window page surface well selected accent action playing monitor-surface monitor warn-surface danger-surface danger link range wave'

const scale = Number(new URLSearchParams(location.search).get('scale') ?? 100)
const none = () => {}
const actions = {
  onToggleLock: none,
  onToggleFullScreen: none,
  onExportShow: none,
  onImportShow: none,
  onLocateError: none,
}

/** Every control in every state, to be held against the look that was agreed on. */
export function Sheet() {
  useUiPreferences()
  return (
    <div className="sheet">
      <div className="column">
        <Buttons />
        <Fields />
        <Choices />
        <Marks />
        <Knobs />
      </div>
      <div className="column">
        <Surfaces />
        <UiPreferencesControls />
      </div>
      <div className="column">
        <Failures />
        <Places />
        <Codes />
        <Type />
        <section className="block">
          <h2>{words('底色', 'Grounds')}</h2>
          <div className="grounds">
            {GROUNDS.split(' ').map((name) => (
              <span key={name}>
                <i style={{ background: `var(--${name})` }} />
                {name}
              </span>
            ))}
          </div>
        </section>
      </div>
      <TextCards />
      <section className="block wide">
        <h2>{words('标题栏', 'Header')}</h2>
        <AppShell platform="win32" scale={scale}>
          <Header
            {...actions}
            platform="win32"
            showStatus=""
            importActivity={
              <span className="row">
                <Progress value={40} /> {words('正在导入 / 提取音频', 'Importing / extracting audio')}
              </span>
            }
            saveState="saving"
            showLocked
            packageBusy="export"
          />
        </AppShell>
        <AppShell platform="darwin" scale={scale}>
          <Header
            {...actions}
            platform="darwin"
            showStatus={words('2 项素材异常', 'Media errors: 2')}
            warning
            saveState="error"
          />
        </AppShell>
      </section>
      <Tool />
    </div>
  )
}

function Places() {
  return (
    <section className="block">
      <h2>{words('侧栏的行', 'Rows of the sidebar')}</h2>
      <div className="panel">
        <button type="button" className="place" aria-current="true">
          <StatusDot colour="#386A92" />
          <span className="cut">{words('演出伴奏', 'Performance')}</span>
          <span className="count figure">18</span>
        </button>
        <button type="button" className="place">
          <Icon name="settings" />
          <span className="cut">{words('功能菜单', 'Function Menu')}</span>
          <Icon name="right" className="icon count" />
        </button>
      </div>
    </section>
  )
}

function Codes() {
  return (
    <section className="block">
      <h2>{words('二维码', 'Codes for phones')}</h2>
      <QrCode text="http://192.168.1.20:38217/r/#key=Zm9vYmFyYmF6cXV4" label="1" width={144} quietZone={3} />
    </section>
  )
}

function Type() {
  return (
    <section className="block">
      <h2>{words('字号', 'Type')}</h2>
      <p className="title">{words('标题 24 Title', 'Title 24')}</p>
      <p>{words('正文 14 Text', 'Text 14')}</p>
      <p className="note">{words('说明 12 Caption', 'Caption 12')}</p>
    </section>
  )
}
