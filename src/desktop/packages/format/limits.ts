/** Limits of a package. Writer and reader share them, so that what one writes the other accepts. */

/** Different files of music, however many cards play them. */
export const MAX_MEDIA_FILES = 10_000
/** The media files and the manifest. */
export const MAX_PACKAGE_ENTRIES = MAX_MEDIA_FILES + 1
export const MAX_MANIFEST_BYTES = 50 * 1024 ** 2
/** All media together. */
export const MAX_MEDIA_BYTES = 100 * 1024 ** 3
/** The largest size that eleven octal digits hold. */
export const MAX_TAR_FILE_BYTES = 8 * 1024 ** 3 - 1

export const BLOCK_SIZE = 512

/** The whole archive: each entry has a header and at most one block of padding, and two blocks end it. */
export const MAX_UNCOMPRESSED_BYTES =
  MAX_MEDIA_BYTES + MAX_MANIFEST_BYTES + MAX_PACKAGE_ENTRIES * 2 * BLOCK_SIZE + 2 * BLOCK_SIZE
