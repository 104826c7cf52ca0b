/**
 * Functions that the shared rules use and phones of 2020 lack: the bundler lowers the language only. The first
 * script of each page brings them.
 */
const missing: readonly [object, string, (this: never, ...values: never[]) => unknown][] = [
  [
    Array.prototype,
    'at',
    function at(this: unknown[], index: number) {
      const whole = Math.trunc(index) || 0
      return this[whole < 0 ? this.length + whole : whole]
    },
  ],
  [
    Object,
    'hasOwn',
    (value: object, key: PropertyKey) => Object.getOwnPropertyDescriptor(value, key) !== undefined,
  ],
]

for (const [owner, name, value] of missing) {
  if (!(name in owner)) Object.defineProperty(owner, name, { value, writable: true, configurable: true })
}
