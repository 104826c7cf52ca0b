/** Colour names of new music cards, in rotation. */
export const colorNames = ['teal', 'orange', 'cyan', 'coral', 'mint', 'amber'] as const
/** Colours of new categories, by index. */
export const categoryPalette = ['#11a99a', '#ef8b48', '#42aebe', '#f26f55', '#7ab8a7', '#d59a46'] as const

export declare function isCardColor(value: unknown): value is string
export declare function validTagLabel(value: unknown): value is string
export declare function normalizeTagLabel(value: unknown): string
export declare function validTrackFontScale(value: unknown): value is number
export declare function normalizeTrackFontScale(value: unknown): number | undefined
