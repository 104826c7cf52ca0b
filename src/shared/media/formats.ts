/** Audio files that the store takes in, with the type under which each is served. */
export const AUDIO_TYPES: Readonly<Record<string, string>> = {
  '.aac': 'audio/aac',
  '.aif': 'audio/aiff',
  '.aiff': 'audio/aiff',
  '.caf': 'audio/x-caf',
  '.flac': 'audio/flac',
  '.m4a': 'audio/mp4',
  '.mp3': 'audio/mpeg',
  '.oga': 'audio/ogg',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/ogg; codecs=opus',
  '.wav': 'audio/wav',
  '.wave': 'audio/wav',
  '.wma': 'audio/x-ms-wma',
}

/** Videos whose sound is taken in, with the FFmpeg demuxer that opens each. */
export const VIDEO_DEMUXERS: Readonly<Record<string, string>> = {
  '.mp4': 'mov',
  '.mov': 'mov',
  '.m4v': 'mov',
  '.3gp': 'mov',
  '.3g2': 'mov',
  '.mkv': 'matroska',
  '.webm': 'matroska',
  '.avi': 'avi',
  '.wmv': 'asf',
  '.asf': 'asf',
  '.flv': 'flv',
  '.ts': 'mpegts',
  '.mts': 'mpegts',
  '.m2ts': 'mpegts',
  '.mpg': 'mpeg',
  '.mpeg': 'mpeg',
  '.vob': 'mpeg',
}

const AUDIO_EXTENSIONS: ReadonlySet<string> = new Set(Object.keys(AUDIO_TYPES))
export const VIDEO_EXTENSIONS: ReadonlySet<string> = new Set(Object.keys(VIDEO_DEMUXERS))

/** Everything that an import accepts: lower case, with the dot. */
export const INPUT_EXTENSIONS: ReadonlySet<string> = new Set([...AUDIO_EXTENSIONS, ...VIDEO_EXTENSIONS])

/** The most files of one import, and the most items of one drop. */
export const MAX_IMPORT_COUNT = 1000

/** Whether a file's name is that of an audio file. */
export function allowedAudio(fileName: string): boolean {
  const dot = fileName.lastIndexOf('.')
  return dot >= 0 && AUDIO_EXTENSIONS.has(fileName.slice(dot).toLowerCase())
}
