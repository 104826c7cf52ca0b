/** One thing on the page, written only when it has another value. */
export function written(write: (value: string) => void): (value: string) => void {
  let last: string | null = null
  return (value) => {
    if (value === last) return
    last = value
    write(value)
  }
}
