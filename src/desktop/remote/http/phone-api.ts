import type { IncomingMessage, RequestListener } from 'node:http'
import {
  isNoticeAction,
  isStageAssistantAction,
  MAX_ACTION_BYTES,
  validateAction,
} from '#shared/remote/actions'
import type { ActionReply } from '#shared/remote/records'
import { thrownText } from '#shared/text/failure-text'
import { isRecord } from '#shared/values'
import { sameSecret } from '../../lan/same-secret'
import { NOT_READY, type Power } from '../commands'
import type { Published } from '../published'
import { monitorReply, stateReply } from '../replies'
import { type Answer, Refused, respond } from './answer'
import { readBody } from './body'
import type { Pages } from './pages'
import { RequestWindow } from './request-window'

/** Only a text can be longer than this. */
const MAX_SHORT_ACTION_BYTES = 4096
const ENDED = '连接已失效，请重新扫码'

/** What the requests of phones need of the service. */
export interface PhoneDesk {
  readonly pages: Pages
  readonly published: Published
  now(): number
  /** Where this computer is reached now, its own loopback first; empty once the server has been put away. */
  origins(): readonly string[]
  token(power: Power): string
  execute(command: unknown, power: Power): Promise<ActionReply>
  /** A phone shows the stage display. */
  onWatching(): void
  /** A phone shows the remote; `closely` while it moves the volume or follows lyrics. */
  onPolling(phone: { isElsewhere: boolean; closely: boolean }): void
}

/** Answers phones: pages to everybody, all else to those who hold a link. */
export function phoneApi(desk: PhoneDesk): RequestListener {
  const windows = {
    control: new RequestWindow(80),
    monitor: new RequestWindow(48),
    public: new RequestWindow(80),
  }
  return (request, response) => {
    answer(desk, windows, request)
      .catch((error) => {
        const refused = error instanceof Refused ? error : new Refused(500, '远程控制处理失败')
        return refused.answer
      })
      .then((given) => respond(request, response, given))
      .catch(() => response.destroy())
  }
}

async function answer(
  desk: PhoneDesk,
  windows: Record<Power | 'public', RequestWindow>,
  request: IncomingMessage,
): Promise<Answer> {
  const { method, headers } = request
  const [loopback] = desk.origins()
  if (!loopback || !isKnownOrigin(desk.origins(), headers)) throw new Refused(403, '来源无效')
  const power = powerOf(desk, request)
  const address = request.socket.remoteAddress ?? ''
  if (!windows[power ?? 'public'].admits(address, desk.now())) throw new Refused(429, '请求过于频繁')
  const { pathname, searchParams } = readTarget(request.url, loopback)
  const held = (name: string) => searchParams.get(name)

  const page = method === 'GET' ? desk.pages.get(pathname) : undefined
  if (page) return { status: 200, type: page.type, body: contentFor(pathname, page.content, headers.host) }

  if (method === 'GET' && pathname === '/api/monitor') {
    if (power !== 'monitor') throw new Refused(401, '监控链接已失效，请重新扫码')
    desk.onWatching()
    return { status: 200, body: displayReply(desk, held) }
  }
  const isCommand = method === 'POST' && pathname === '/api/action'
  if (power !== 'control' && !(power === 'monitor' && isCommand && hearsDisplays(desk.published))) {
    throw new Refused(401, ENDED)
  }
  if (method === 'GET' && pathname === '/api/state') {
    desk.onPolling({ isElsewhere: !isLoopback(address), closely: held('mode') === 'volume' })
    const { state, isFresh, stateAge } = desk.published
    const facts = { available: isFresh, receivedAt: desk.now(), stateAgeMs: stateAge }
    return { status: 200, body: stateReply(state, held, facts) }
  }
  if (!isCommand) throw new Refused(404, '未找到')
  const reply = await desk.execute(await readCommand(desk, request, power), power)
  return { status: reply.ok ? 200 : 409, body: reply }
}

function readTarget(target = '', loopback: string): URL {
  try {
    return new URL(target, loopback)
  } catch {
    throw new Refused(400, '请求无效')
  }
}

function displayReply({ published, now }: PhoneDesk, held: (name: string) => string | null) {
  const { state, picture, isFresh, isPictureFresh, pictureAge } = published
  const facts = { available: isPictureFresh, serverNow: now(), snapshotAgeMs: pictureAge, isFresh }
  return monitorReply(state, picture, held, facts)
}

async function readCommand(desk: PhoneDesk, request: IncomingMessage, power: Power): Promise<unknown> {
  if (!request.headers['content-type']?.startsWith('application/json')) throw new Refused(415, '需要 JSON')
  if (!desk.published.isFresh) throw new Refused(503, NOT_READY)
  const body = await readBody(request, MAX_ACTION_BYTES)
  if (!body) throw new Refused(413, '指令过长')
  // A new link may have been made while the phone was sending.
  if (powerOf(desk, request) !== power) throw new Refused(401, ENDED)
  const command = readJson(body)
  const isText = isRecord(command) && command.type === 'editTextCue'
  if (body.length > MAX_SHORT_ACTION_BYTES && !isText) throw new Refused(413, '指令过长')
  if (power === 'monitor' && !isNoticeAction(command) && !isStageAssistantAction(command)) {
    throw new Refused(403, '监控链接仅允许通知与台助确认，不能控制播放')
  }
  try {
    validateAction(command, desk.published.state)
    return command
  } catch (error) {
    throw new Refused(400, thrownText(error))
  }
}

function readJson(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString('utf8'))
  } catch (error) {
    throw new Refused(400, thrownText(error))
  }
}

/** A page from elsewhere that somebody opens in the hall can reach this port, but only under a name of its own. */
function isKnownOrigin(origins: readonly string[], { host, origin }: IncomingMessage['headers']): boolean {
  const isNamed = origins.some((known) => known === `http://${host}`)
  return isNamed && (origin === undefined || origins.includes(origin))
}

function powerOf(desk: PhoneDesk, { headers }: IncomingMessage): Power | null {
  const holds = (power: Power) => sameSecret(headers.authorization, `Bearer ${desk.token(power)}`)
  return holds('control') ? 'control' : holds('monitor') ? 'monitor' : null
}

const hearsDisplays = ({ state }: Published) => state.canSendNotice || state.stageAssistant !== undefined

const isLoopback = (address: string) => /^(?:::1|(?:::ffff:)?127\..*)$/.test(address)

/** Chat programs want the picture of a shared link by its whole address. */
function contentFor(path: string, content: Buffer, host: string | undefined): Buffer | string {
  return path === '/' ? content.toString('utf8').replaceAll('__REMOTE_BASE__', `http://${host}/`) : content
}
