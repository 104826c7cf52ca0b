/*
 * Draws the formatting row of the cue editor and turns each choice into a change of the card.
 * Choices leave by three ways: letter colours go to the cue document, which knows the selection;
 * the paper goes to onBackground; size, typeface, weight, slant and alignment go out as patches
 * through onUpdate. What the controls show comes from the track, except the letter colour, which
 * is worked out from the document's runs and selection. The expanded form adds quick swatches and
 * the document tools.
 */
import type { CSSProperties, ReactNode } from 'react'
import { Button } from '../../../controls/button'
import { MenuSelect } from '../../../controls/menu-select'
import { t } from '../../../text/i18n'
import { useObservable } from '../../../use-observable'
import { NOTE_BACKGROUND_PRESETS } from '../../colors/color-palette'
import { ColorPopover } from '../../colors/color-popover'
import { cueFontSize } from '../cue-style'
import { sliceRuns } from '../runs'
import type { CueDocument, CueHost, DocumentState, TextPatch } from './document'

/**
 * Keep these in capitals: QuickColors puts only the chosen colour in upper case before it
 * compares. The order matters too, since the first five are also the quick swatches.
 */
const FONT_COLORS = [
  '#20392F',
  '#A34348',
  '#9B691E',
  '#517331',
  '#236F70',
  '#355D9B',
  '#77549C',
  '#FFFFFF',
] as const

/**
 * A card's own size is merged in by sizesWith: 26 lands between 24 and 28, while 24 is not listed
 * twice because the sizes pass through a Set.
 */
const CUE_FONT_SIZES = [14, 16, 18, 20, 22, 24, 28, 32, 36, 40, 48]

/** Old cards can have a size between two of these. */
const sizesWith = (size: number) =>
  [...new Set([...CUE_FONT_SIZES, size])]
    .sort((a, b) => a - b)
    .map((value) => ({ value, label: String(value) }))

const FAMILIES = [
  { value: 'sans', label: '无衬线' },
  { value: 'serif', label: '衬线' },
  { value: 'mono', label: '等宽' },
] as const

/**
 * Each value is written to the card as noteTextAlign and also completes the icon's name, as in
 * "align-left".
 */
const ALIGNMENTS = [
  { value: 'left', label: '左对齐' },
  { value: 'center', label: '居中对齐' },
  { value: 'right', label: '右对齐' },
] as const

interface ToolsProps extends CueHost {
  cue: CueDocument
  /** Programme sheets have more tools. */
  expanded: boolean
  /**
   * Without it both the paper picker and the quick paper swatches are left out.
   */
  onBackground?: ((color: string | undefined) => void) | undefined
  id?: string | undefined
}

/** The colours of what is selected, or of all, each once; the empty text stands for the default. */
function colorsIn({ runs, ink = '', selection }: DocumentState): string {
  // No selection becomes the empty range 0 to 0, which the next line treats like a bare caret: all
  // runs count.
  const { start, end } = selection ?? { start: 0, end: 0 }
  const pieces = start < end ? sliceRuns(runs, start, end) : runs
  // Joined into one string, so that equal results compare as equal where a new array would not.
  // CueTools splits it at the commas again, so no colour may contain one. With no ink given, a
  // red, a plain and another red run give "#ff0000,", which splits into red and the empty text.
  return [...new Set(pieces.map(({ color = ink }) => color))].join()
}

/** One quiet row. A press on it leaves the text its focus and its selection. */
export function CueTools({ cue, track, disabled, expanded, onUpdate, onBackground, id }: ToolsProps) {
  // Splitting an empty string still gives one entry, so the list has at least one; more than one
  // means mixed colours.
  const colors = useObservable(cue.state, colorsIn).split(',')
  // The empty text becomes undefined, so the picker gets no value and has its defaultColor to go
  // by. With mixed colours this is the first one found.
  const color = colors[0] || undefined
  // The sheet and the card keep their papers in separate fields, so switching the form shows a
  // different value.
  const paper = expanded ? track.programBackground : track.cardColor
  const size = cueFontSize(track.noteFontSize)
  // The version is spread in last, so each style patch from this row carries 1 whatever the caller
  // passes.
  const restyle = (patch: TextPatch) => onUpdate({ ...patch, noteContentVersion: 1 })
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press on it does nothing, and that is its purpose
    <div id={id} className="cue-tools" onMouseDown={(event) => event.preventDefault()}>
      {onBackground && (
        <span className="cue-tool">
          {t('背景')}
          <ColorPopover
            label={expanded ? '节目单背景' : '卡片背景'}
            presets={NOTE_BACKGROUND_PRESETS}
            value={paper}
            defaultColor="var(--surface)"
            disabled={disabled}
            onChange={onBackground}
          />
        </span>
      )}
      <span className="cue-tool">
        {t('字体')}
        <ColorPopover
          label="字体颜色"
          presets={FONT_COLORS}
          value={color}
          defaultColor="var(--cue-ink, var(--text))"
          mixed={colors.length > 1}
          disabled={disabled}
          onChange={cue.color}
        />
      </span>
      {expanded && (
        <Group name="快速颜色">
          {onBackground && (
            <QuickColors
              title="纸色"
              name="背景"
              colors={NOTE_BACKGROUND_PRESETS.slice(2, 7)}
              chosen={paper}
              disabled={disabled}
              onChoose={onBackground}
            />
          )}
          <QuickColors
            title="文字"
            name="字体颜色"
            colors={FONT_COLORS.slice(0, 5)}
            chosen={colors.length > 1 ? undefined : color}
            disabled={disabled}
            onChoose={cue.color}
          />
        </Group>
      )}
      <span className="cue-tool">
        {t('字号')}
        <MenuSelect
          compact
          ariaLabel={t('提示文字字号')}
          value={size}
          options={sizesWith(size)}
          disabled={disabled}
          onChange={(noteFontSize) => restyle({ noteFontSize })}
        />
      </span>
      {expanded && <DocumentTools track={track} disabled={disabled} restyle={restyle} />}
    </div>
  )
}

interface DocumentToolsProps extends Pick<ToolsProps, 'track' | 'disabled'> {
  /**
   * Takes only the fields that change; the caller adds the content version.
   */
  restyle: (patch: TextPatch) => void
}

/** What only programme sheets have: typeface, weight, slant and alignment. */
function DocumentTools({ track, disabled, restyle }: DocumentToolsProps) {
  // These defaults stand in for undefined fields only and are not written to the card until the
  // operator picks something.
  const { noteFontFamily = 'sans', noteTextAlign = 'left', noteItalic = false } = track
  // Any weight other than "bold" counts as normal, and the button then writes "bold".
  const bold = track.noteFontWeight === 'bold'
  return (
    <>
      <MenuSelect
        ariaLabel={t('字体样式')}
        value={noteFontFamily}
        options={FAMILIES}
        disabled={disabled}
        onChange={(family) => restyle({ noteFontFamily: family })}
      />
      <Group name="文字格式" className="segments">
        <Button
          icon="bold"
          label={t('加粗')}
          pressed={bold}
          disabled={disabled}
          onClick={() => restyle({ noteFontWeight: bold ? 'normal' : 'bold' })}
        />
        <Button
          icon="italic"
          label={t('斜体')}
          pressed={noteItalic}
          disabled={disabled}
          onClick={() => restyle({ noteItalic: !noteItalic })}
        />
      </Group>
      <Group name="文本对齐" className="segments">
        {ALIGNMENTS.map(({ value, label }) => (
          <Button
            key={value}
            icon={`align-${value}`}
            label={t(label)}
            pressed={noteTextAlign === value}
            disabled={disabled}
            onClick={() => restyle({ noteTextAlign: value })}
          />
        ))}
      </Group>
    </>
  )
}

/**
 * The name is translated here, so callers pass the untranslated text; it is read out, not drawn. A
 * className replaces "cue-tool" and is not added to it.
 */
function Group({ name, className, children }: { name: string; className?: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row everywhere
    <span role="group" aria-label={t(name)} className={className ?? 'cue-tool'}>
      {children}
    </span>
  )
}

interface QuickColorsProps {
  title: string
  /** What each button changes. */
  name: string
  colors: readonly string[]
  /**
   * Undefined leaves every swatch unpressed, which is how mixed letter colours are shown.
   */
  chosen: string | undefined
  disabled: boolean
  onChoose: (color: string) => void
}

/**
 * The chosen colour may come in small letters: "#a34348" still presses the "#A34348" swatch. The
 * entries of colors are compared as they are and also serve as keys, so each must be in capitals
 * and occur once.
 */
function QuickColors({ title, name, colors, chosen, disabled, onChoose }: QuickColorsProps) {
  return (
    <>
      {t(title)}
      {colors.map((color) => (
        <button
          key={color}
          type="button"
          className="swatch"
          style={{ '--colour': color } as CSSProperties}
          aria-label={`${t(name)} ${color}`}
          aria-pressed={chosen?.toUpperCase() === color}
          disabled={disabled}
          onClick={() => onChoose(color)}
        />
      ))}
    </>
  )
}
