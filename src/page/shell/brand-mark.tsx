import { Icon } from '../controls/icon'

/** The sign of the product, in the accent of the theme; names beside it say what it stands for. */
export function OriginalBrandMark() {
  return <Icon name="brand" />
}
