/** Windows wakes a program 64 times a second, unless it asks for more: a quarter frame lasts 8 ms. */
export async function askForFineTimers(): Promise<void> {
  if (process.platform !== 'win32') return
  try {
    const { default: koffi } = await import('koffi')
    koffi.load('winmm.dll').func('uint32_t __stdcall timeBeginPeriod(uint32_t)')(1)
  } catch {
    // Timecode is less even then, and still right.
  }
}
