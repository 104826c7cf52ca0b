import { sizeText } from '#shared/songs/size-text'
import { Badge } from '../../controls/badge'

const WITH_FORMAT = /^(.*[^.])\.([a-z0-9]{1,8})$/is

/** A file as it was named, its format apart, and its size. */
export function SongFile({ name, size }: { name: string; size: number }) {
  const [, stem = name, format] = WITH_FORMAT.exec(name) ?? []
  return (
    <span className="song-file">
      {format && <Badge>{format.toUpperCase()}</Badge>}
      <span className="cut" title={name}>
        {stem}
      </span>
      <span className="figure soft">{sizeText(size)}</span>
    </span>
  )
}
