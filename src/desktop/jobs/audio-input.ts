const AUDIO_INPUT_FORMATS = 'mp3,flac,wav,aac,ogg,aiff,caf,mov,matroska,asf,ac3,eac3'

/** Opens a library file by its content, and never another file or an address that it names. */
export function audioInputArgs(path: string): string[] {
  return ['-protocol_whitelist', 'file', '-format_whitelist', AUDIO_INPUT_FORMATS, '-i', path]
}
