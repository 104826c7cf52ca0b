import { acceptedName, suffixOf } from '#shared/songs/names'

const MIME_SUFFIX: Readonly<Record<string, string>> = {
  'audio/aac': '.aac',
  'audio/aiff': '.aiff',
  'audio/x-aiff': '.aiff',
  'audio/x-caf': '.caf',
  'audio/flac': '.flac',
  'audio/x-flac': '.flac',
  'audio/mp4': '.m4a',
  'audio/x-m4a': '.m4a',
  'audio/mpeg': '.mp3',
  'audio/mp3': '.mp3',
  'audio/ogg': '.ogg',
  'audio/opus': '.opus',
  'audio/wav': '.wav',
  'audio/wave': '.wav',
  'audio/x-wav': '.wav',
  'audio/x-ms-wma': '.wma',
  'video/mp4': '.mp4',
  'video/quicktime': '.mov',
  'video/webm': '.webm',
  'video/3gpp': '.3gp',
  'video/3gpp2': '.3g2',
  'video/x-m4v': '.m4v',
  'video/x-matroska': '.mkv',
  'video/x-msvideo': '.avi',
}

/** Under which name the computer takes a picked file; one without a known ending it won't take. */
export function uploadName(file: Pick<File, 'name' | 'type'>, known: ReadonlySet<string>): string {
  const type = (file.type.split(';')[0] as string).trim().toLowerCase()
  const fallback = type.startsWith('video/') ? '相册视频' : '来歌'
  const name = file.name.trim()
  const suffix = suffixOf(name)
  if (known.has(suffix)) return acceptedName(name.slice(0, name.length - suffix.length), suffix, fallback)
  const typical = MIME_SUFFIX[type]
  return typical && known.has(typical) ? acceptedName(name, typical, fallback) : name || fallback
}
