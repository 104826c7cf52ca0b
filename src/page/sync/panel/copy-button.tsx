import { useEffect, useState } from 'react'
import { Button } from '../../controls/button'
import { copyText } from '../../controls/copy-text'
import { t } from '../../text/i18n'

const SHOWN_MS = 1600

interface CopyButtonProps {
  text: () => string
  children: string
  onFailed: (failed: boolean) => void
}

/** Says for a moment that it has copied. */
export function CopyButton({ text, children, onFailed }: CopyButtonProps) {
  const [copied, setCopied] = useState(0)
  useEffect(() => {
    if (copied === 0) return
    const timer = setTimeout(() => setCopied(0), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [copied])
  const copy = async () => {
    onFailed(false)
    try {
      await copyText(text())
      setCopied((times) => times + 1)
    } catch {
      onFailed(true)
    }
  }
  return (
    <Button dense onClick={() => void copy()}>
      {t(copied > 0 ? '已复制' : children)}
    </Button>
  )
}
