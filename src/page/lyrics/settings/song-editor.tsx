import { memo, useState } from 'react'
import { type LyricLine, type LyricsDocument, MAX_OFFSET_MS } from '#shared/lyrics/records'
import { cueLabel } from '#shared/show/cards'
import { formatPlaybackTime } from '#shared/text/time'
import { Button } from '../../controls/button'
import { Select, TextField } from '../../controls/field'
import { t } from '../../text/i18n'
import type { Song } from './songs'
import type { LyricsPage } from './use-lyrics-page'

const STEP_MS = 100
const MAX_SECONDS = MAX_OFFSET_MS / 1000

interface SongEditorProps {
  page: LyricsPage
  song: Song | undefined
}

/** The lyrics of one song: which, how they are timed, and what they are. */
export function SongEditor({ page, song }: SongEditorProps) {
  if (!song) {
    return (
      <div className="lyrics-song empty">
        <strong>{t('先选择一首音乐')}</strong>
        <p className="note">{t('歌词关联到歌曲后，会随演出包保存。')}</p>
      </div>
    )
  }
  const { card } = song
  const { lyrics } = card
  return (
    <div className="lyrics-song">
      <div>
        <p className="eyebrow">{t('当前曲目')}</p>
        <h3 className="cut">{cueLabel(card)}</h3>
        <p className="note cut">{card.fileName}</p>
      </div>
      <LyricsSelect page={page} song={song} />
      {lyrics ? (
        <>
          <Timing
            key={song.key}
            lyrics={lyrics}
            disabled={page.busy}
            onShift={(ms) => page.shift(song, ms)}
          />
          <Preview lines={lyrics.lines} />
          <Button look="quiet" disabled={page.busy} onClick={() => page.choose(song, undefined)}>
            {t('解除这首歌的关联')}
          </Button>
        </>
      ) : (
        <div className="empty">
          <span aria-hidden="true">♪</span>
          <strong>{t('等待歌词')}</strong>
          <p className="note">
            {t('导入时会按原文件名和歌名自动匹配；版本不明或有多个候选时，请在上方选择。')}
          </p>
        </div>
      )}
    </div>
  )
}

const entryName = ({ fileName, artist }: LyricsDocument) => (artist ? `${fileName} · ${artist}` : fileName)

/** The library is listed only while somebody may choose: thousands of options make every song slow to show. */
function LyricsSelect({ page, song }: { page: LyricsPage; song: Song }) {
  const [choosing, setChoosing] = useState(false)
  const { entries } = page.catalog
  const { lyrics } = song.card
  const imported = entries.find(({ id }) => id === lyrics?.id)
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the Select
    <label>
      <span>{t('关联歌词')}</span>
      <Select
        value={lyrics?.id ?? ''}
        disabled={page.busy}
        onPointerDown={() => setChoosing(true)}
        onFocus={() => setChoosing(true)}
        onBlur={() => setChoosing(false)}
        onChange={({ target }) =>
          page.choose(
            song,
            entries.find(({ id }) => id === target.value),
          )
        }
      >
        <option value="">{t('请选择歌词')}</option>
        {lyrics && !(choosing && imported) && (
          <option value={lyrics.id}>
            {imported ? entryName(imported) : `${lyrics.fileName} · ${t('随曲目保存')}`}
          </option>
        )}
        {choosing &&
          entries.map((entry) => (
            <option key={entry.id} value={entry.id}>
              {entryName(entry)}
            </option>
          ))}
      </Select>
    </label>
  )
}

interface TimingProps {
  lyrics: LyricsDocument
  disabled: boolean
  onShift: (ms: number) => void
}

/** What is typed counts once the field is left. */
function Timing({ lyrics: { offsetMs }, disabled, onShift }: TimingProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const leave = () => {
    if (draft?.trim()) onShift(Number(draft) * 1000)
    setDraft(null)
  }
  return (
    <div className="lyrics-timing">
      <div>
        <strong>{t('时间微调')}</strong>
        <p className="note">{t('负数提前，正数延后；只调整这首歌的歌词。')}</p>
      </div>
      <fieldset className="row" disabled={disabled}>
        <Button aria-label={t('歌词提前 0.1 秒')} onClick={() => onShift(offsetMs - STEP_MS)}>
          −
        </Button>
        <TextField
          type="number"
          className="figure"
          aria-label={t('歌词偏移秒数')}
          step={0.1}
          min={-MAX_SECONDS}
          max={MAX_SECONDS}
          value={draft ?? (offsetMs / 1000).toFixed(1)}
          onChange={setDraft}
          onBlur={leave}
          onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
        />
        <span>s</span>
        <Button aria-label={t('歌词延后 0.1 秒')} onClick={() => onShift(offsetMs + STEP_MS)}>
          ＋
        </Button>
        <Button disabled={offsetMs === 0} onClick={() => onShift(0)}>
          {t('归零')}
        </Button>
      </fieldset>
    </div>
  )
}

/** An offset in the file can put a line before the song. */
const lineTime = (seconds: number) =>
  seconds < 0 ? `−${formatPlaybackTime(-seconds, true)}` : formatPlaybackTime(seconds, true)

/** The lines at their own times, without the song's adjustment. */
const Preview = memo(function Preview({ lines }: { lines: readonly LyricLine[] }) {
  return (
    <ol className="lyrics-preview" aria-label={t('歌词时间预览')}>
      {lines.map(({ time, text }) => (
        <li key={time}>
          <span className="figure soft">{lineTime(time)}</span>
          <span>{text || '·'}</span>
        </li>
      ))}
    </ol>
  )
})
