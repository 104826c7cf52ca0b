const KIB = 1024
const MIB = 1024 * KIB

/** A file's size as people read it. */
export const sizeText = (bytes: number): string =>
  bytes >= MIB ? `${(bytes / MIB).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / KIB))} KB`
