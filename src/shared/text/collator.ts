let collator: Intl.Collator | undefined

/**
 * Orders names as the operator reads them: Chinese collation, digits by value, case and accents ignored.
 * Its rules are loaded with the first comparison, since no start should wait for them.
 */
export const cueNameCollator: Pick<Intl.Collator, 'compare'> = {
  compare(one, other) {
    collator ??= new Intl.Collator('zh-CN', { numeric: true, sensitivity: 'base' })
    return collator.compare(one, other)
  },
}
