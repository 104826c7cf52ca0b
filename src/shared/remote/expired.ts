/** What a phone is told of a command that came too late; its page translates it, and looks for a wrong clock. */
export const EXPIRED = '遥控指令已过期，请确认状态后重新操作'
