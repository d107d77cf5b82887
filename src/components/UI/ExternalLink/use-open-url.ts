import { createContext, useContext } from 'react'
import { isOpenableUrl } from 'src/core/addresses/external-url'

export type OpenUrl = (url: string) => void

const openInNewTab: OpenUrl = url => {
  if (isOpenableUrl(url)) window.open(url, '_blank', 'noopener,noreferrer')
}

/** How addresses outside the app open here; the app lays its own rules over it. */
export const OpenUrlContext = createContext(openInNewTab)

export const useOpenUrl = (): OpenUrl => useContext(OpenUrlContext)
