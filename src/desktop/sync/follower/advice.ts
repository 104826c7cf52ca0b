/** What the operator can do about a connection that failed, by what the failure calls itself. */
const ADVICE: Readonly<Record<string, string>> = {
  HTTP_403: '主机拒绝 WebSocket 握手，请检查网络访问限制',
  HTTP_404: '目标端口不是兼容的同步主机，请核对主机地址与软件版本',
  HTTP_429: '配对尝试过于频繁，请等待一分钟后重试，或在主机重新开启同步获取新码',
  HTTP_503: '主机当前配对或连接数量已满，请稍后重试',
  ECONNREFUSED: '主机拒绝连接，请确认选中地址的同步服务正在监听',
  WS_HANDSHAKE_TIMEOUT: 'WebSocket 握手超时，请检查 Windows 入站连接与主机地址',
  ETIMEDOUT: '连接主机超时',
  ECONNRESET: '连接被主机或网络中断',
  EHOSTUNREACH: '当前网络无法到达主机地址',
  ENETUNREACH: '当前网络无法到达主机地址',
  PAIRING_TIMEOUT: '配对超时，请核对主机当前显示的配对码',
  PAIRING_SERVICE_FAILED: '已连通主机，但主机配对服务异常，请重新启动主机软件',
  // The host says nothing more about a wrong code.
  WS_CLOSE: '已连通主机，但配对未完成，请核对主机当前显示的配对码',
}

const NEVER_REACHED = ['ECONNREFUSED', 'EHOSTUNREACH', 'ENETUNREACH', 'ETIMEDOUT']

export const adviceFor = (code: string): string =>
  ADVICE[code] ?? '无法建立同步连接，请查看网络检查中的具体原因'

export const adviceForStatus = (status: number): string =>
  ADVICE[`HTTP_${status}`] ?? `主机返回 HTTP ${status}，未能建立同步通道`

/** Whether the failure says that nothing at that address has answered. */
export const neverReached = (code: string): boolean => NEVER_REACHED.includes(code)
