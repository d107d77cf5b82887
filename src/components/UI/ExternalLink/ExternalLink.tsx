import type { ReactNode } from 'react'
import { isOpenableUrl } from 'src/core/addresses/external-url'
import { useOpenUrl } from './use-open-url'

type Props = { url: string; children?: ReactNode; className?: string }

/** A link that leaves the app the way the platform wants. */
export function ExternalLink({ url, children, className }: Props) {
  const open = useOpenUrl()
  return (
    <a
      // A real address lets people copy it; what may not be opened is no address here either.
      href={isOpenableUrl(url) ? url : '#'}
      rel="noopener noreferrer"
      className={className}
      onClick={event => {
        event.preventDefault()
        open(url)
      }}
    >
      {children}
    </a>
  )
}
