import type { MouseEvent } from 'react'
import { useOpenUrl } from '../ExternalLink/use-open-url'
import { useSafeHtml } from './use-safe-html'

type Props = {
  /** A translated text with markup. Escape every value that is placed into it. */
  children: string
  /** Gets the address of a clicked link; without it links open outside the app. */
  onOpenUrl?: (url: string) => void
  className?: string
}

export function HtmlText({ children, onOpenUrl, className }: Props) {
  const { markup, notice } = useSafeHtml(children)
  const openOutside = useOpenUrl()

  const handleClick = (event: MouseEvent) => {
    const link = (event.target as Element).closest('a')
    if (!link) return
    event.preventDefault()
    const isAddress = link.hasAttribute('href') && !link.getAttribute('href')?.startsWith('#')
    if (isAddress) (onOpenUrl ?? openOutside)(link.href)
  }
  if (notice) return notice
  return <span className={className} onClick={handleClick} dangerouslySetInnerHTML={{ __html: markup }} />
}
