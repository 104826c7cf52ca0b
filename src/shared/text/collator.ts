/** Orders names as the operator reads them: Chinese collation, digits by value, case and accents ignored. */
export const cueNameCollator = new Intl.Collator('zh-CN', { numeric: true, sensitivity: 'base' })
