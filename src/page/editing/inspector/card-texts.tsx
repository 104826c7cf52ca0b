import { DEFAULT_MUSIC_CARD_FILL, normalizeTagLabel } from '#shared/show/card-fields'
import { cutText } from '#shared/text/cut'
import { Button } from '../../controls/button'
import { ShortcutKeycap } from '../../controls/keycap'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { ColorPopover } from '../colors/color-popover'
import { CardTextField } from './card-text-field'
import type { SectionProps } from './music-card'
import { MusicFontScale } from './music-font-scale'

const LONGEST_NAME = 40

/** The name that lists show, for the primary card alone, and the tag of all selected music. */
export function CardTexts({ card, edits, several, agreement, disabled }: SectionProps) {
  const { libraryView, fullCardColor } = useUiPreferences()
  const binding = `${card?.id} ${several}`
  const filled = libraryView !== 'list' && fullCardColor
  return (
    <section>
      <CardTextField
        key={`name ${binding}`}
        heading={t(several ? '当前音乐列表备注名' : '音乐列表备注名')}
        label={t('音乐列表备注名')}
        placeholder={t(card ? '例如：开场音乐（留空显示原曲名）' : '选择音乐后添加备注名')}
        disabled={disabled}
        value={card?.note ?? ''}
        suggestion={several ? undefined : card?.title}
        bounded={(text) => cutText(text, LONGEST_NAME)}
        commit={(note) => edits?.updatePrimarySelected({ note })}
        controls={
          <>
            <ColorPopover
              {...(filled && { label: '卡片颜色', defaultColor: DEFAULT_MUSIC_CARD_FILL })}
              value={card?.cardColor}
              mixed={agreement.mixed.cardColor}
              disabled={disabled}
              onChange={(cardColor) => edits?.updateSelectedMusic({ cardColor })}
            />
            <MusicFontScale of="name" label="名字字号" />
            <PlayKey card={card} disabled={disabled || several} />
          </>
        }
      />
      <CardTextField
        key={`tag ${binding}`}
        heading={t('标签标记')}
        label={t('标签标记')}
        placeholder={t(several ? '输入标签，应用到已选音乐' : '例如：新人入场 · 等待主持人手势')}
        disabled={disabled}
        value={card?.tagLabel ?? ''}
        bounded={normalizeTagLabel}
        commit={(tagLabel) => edits?.updateSelectedMusic({ tagLabel: tagLabel || undefined })}
        controls={
          <>
            <ColorPopover
              label="标签字体颜色"
              paletteKind="tag"
              value={card?.tagColor}
              mixed={agreement.mixed.tagColor}
              disabled={disabled}
              onChange={(tagColor) => edits?.updateSelectedMusic({ tagColor })}
            />
            <MusicFontScale of="tag" label="标签字号" />
          </>
        }
      />
    </section>
  )
}

function PlayKey({ card, disabled }: Pick<SectionProps, 'card' | 'disabled'>) {
  const { editing, platform } = usePlayer()
  return (
    <Button dense disabled={disabled} onClick={() => editing.playKeyCard.set(card!.id)}>
      {t('播放按键')} {card?.quickPlayKey && <ShortcutKeycap value={card.quickPlayKey} platform={platform} />}
    </Button>
  )
}
