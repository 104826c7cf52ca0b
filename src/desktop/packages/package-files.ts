import { REFUSED_IN_NAMES } from '#shared/packages/file-names'
import { cutText } from '#shared/text/cut'
import { PRODUCT_NAME } from '#shared/text/product'
import { t } from '../text/localization'

const EXTENSION = '.ombrix'
const MAX_NAME = 80

export const isShowPackagePath = (path: string): boolean => path.toLowerCase().endsWith(EXTENSION)

export const withPackageExtension = (path: string): string =>
  isShowPackagePath(path) ? path : path + EXTENSION

/** A file name for a show that every system accepts. */
export function packageFileName(name: string): string {
  const usable = cutText(name.replace(REFUSED_IN_NAMES, '-').trim(), MAX_NAME)
  return (usable || t('我的演出')) + EXTENSION
}

/** The only files that the dialogs for packages show. */
export const packageFilter = () => ({
  name: t('{0}演出压缩包', [PRODUCT_NAME]),
  extensions: [EXTENSION.slice(1)],
})
