const { userAgent, platform, maxTouchPoints = 0 } = navigator
/** Only some browsers say it, and only over a safe connection. */
const reported = (navigator as { userAgentData?: { platform?: string } }).userAgentData?.platform

export const isWeChat = /MicroMessenger/i.test(userAgent)
export const isAndroid = /Android|HarmonyOS|OpenHarmony|HUAWEI/i.test(userAgent) || reported === 'Android'
/** An iPad says that it is a Mac, but takes fingers. */
export const isAppleMobile =
  !isAndroid &&
  (/iPhone|iPad|iPod/.test(userAgent) ||
    (/Macintosh|MacIntel/.test(`${userAgent} ${platform}`) && maxTouchPoints > 1))
/** There WeChat's own browser opens its list of files for one file at a time, and sometimes not at all. */
export const picksInWeChat = isWeChat && !isAppleMobile && (isAndroid || maxTouchPoints > 0)
