/** Columns or rows of the library's grid: 3 to 8, and 3 for anything else. */
export function normalizeGridDimension(value: unknown): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isInteger(number) && (number as number) >= 3 && (number as number) <= 8
    ? (number as number)
    : 3
}
