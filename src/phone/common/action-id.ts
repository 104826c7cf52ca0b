const randomDigits = () => Math.random().toString(36).slice(2)

/** A new name for one command: the computer carries out each only once. Plain HTTP has no `randomUUID`. */
export const actionId = (): string => `${Date.now().toString(36)}_${randomDigits()}_${randomDigits()}`
