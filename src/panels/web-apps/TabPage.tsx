import { useLayoutEffect, useRef } from 'react'
import { hearPresses } from 'src/components/UI/own-press'
import { TABRIX_TAB_ID } from 'src/core/study-search/messages'
import type { NavigatorTab } from 'src/stores/web-apps/navigators-store'
import styles from './NavigatorUiPanel.module.css'

type Place = HTMLElement & { moveBefore?: (element: Element, before: null) => void }

/**
 * Wherever a frame is put into the page it begins anew, and what somebody has entered there is lost. Newer browsers can
 * move one as it is.
 */
function move(element: HTMLElement, place: Place) {
  if (place.moveBefore && element.isConnected) place.moveBefore(element, null)
  else place.append(element)
}

/** Holds the pages of tabs whose window isn't shown: another session is in front. */
let shelf: Place | undefined
function getShelf(): Place {
  shelf ??= document.body.appendChild(document.createElement('div'))
  shelf.hidden = true
  return shelf
}

/** In the app's own page somebody presses what is asked here afterwards. */
function hearPage({ currentTarget }: Event) {
  const page = (currentTarget as HTMLIFrameElement).contentDocument?.defaultView
  if (page) hearPresses(page) // without a connection the browser's own page stands there, and nobody may touch it
}

/** The page of one tab, which runs on while another one is in front. */
// oxlint-disable-next-line mobx/missing-observer -- a tab's element stays the same
export function TabPage({ tab, isActive }: { tab: NavigatorTab; isActive: boolean }) {
  const holder = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { element } = tab
    if (!holder.current) return
    if ('bookmark' in tab && tab.bookmark.id === TABRIX_TAB_ID) element.addEventListener('load', hearPage)
    move(element, holder.current)
    return () => {
      if (!tab.destroyed && 'moveBefore' in element) move(element, getShelf())
    }
  }, [tab])
  return <div ref={holder} inert={!isActive} className={styles.page} />
}
