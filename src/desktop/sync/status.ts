/** A failed connection with what the operator can look at next. */
export const withHelp = (advice: string): string =>
  `${advice}。请确认主机已开启多机同步、两机连接同一局域网，并核对主机地址。若 Windows 防火墙尚未允许本软件访问，请手动设置放行。`
