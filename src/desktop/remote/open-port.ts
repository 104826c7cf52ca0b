import { randomInt } from 'node:crypto'
import type { Server } from 'node:http'
import { type OpenServer, openServer } from '../lan/server'
import { errorCode } from '../storage/files'

/** Systems lend higher ports to outgoing connections: any browser tab could hold the link's port later. */
const FIRST_PORTS = { from: 20_000, to: 30_000 }
const ATTEMPTS = 8
const REFUSALS = new Map([
  ['EADDRINUSE', '遥控端口被占用，请关闭占用该端口的程序后重试。原链接保持不变。'],
  // Windows keeps whole ranges for itself, other ones after each start.
  ['EACCES', '遥控端口已被系统保留，请重新启动电脑后重试。原链接保持不变。'],
])

/** Opens the port that the links name, and no other; the first time any that stays free. */
export async function openPhonePort(server: Server, saved: number | null): Promise<OpenServer> {
  const open = (port: number) => openServer(server, { address: '0.0.0.0', port, answersNonsense: true })
  if (saved !== null) {
    return open(saved).catch((error) => {
      const refusal = REFUSALS.get(errorCode(error) ?? '')
      throw refusal ? new Error(refusal) : error
    })
  }
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    const opened = await open(randomInt(FIRST_PORTS.from, FIRST_PORTS.to)).catch(() => null)
    if (opened) return opened
  }
  return open(0)
}
