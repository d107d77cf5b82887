/*
 * Frames a document for reading and gives its children what they share: a screenshot, a report of
 * the width, and a menu to copy. The one element held by the ref serves the screenshot and the
 * width alike.
 */
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { ContextMenu } from 'src/components/UI/ContextMenu/ContextMenu'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import type { ViewerSrc } from 'src/stores/viewer/sources/viewer-src'
import styles from './TextView.module.css'
import { drawText } from './text-picture'
import type { ViewProps } from './view-props'

type Props = ViewProps<ViewerSrc> & { children: ReactNode; onResize?: (width: number) => void }

/** A document to read: what is in sight can be taken as a picture, what is selected can be copied. */
// oxlint-disable-next-line mobx/missing-observer -- reads nothing that changes
export function Paper({ source, store, tile, children, onResize }: Props) {
  const t = useTranslation()
  const paper = useRef<HTMLDivElement>(null)
  const [menu, setMenu] = useState<{ left: number; top: number } | null>(null)
  // The value returned by registerControls is the effect's cleanup, so the controls go when store
  // or tile change.
  useEffect(() => store.registerControls(tile, { takeScreenshot: () => drawText(paper.current!) }), [store, tile])
  useEffect(() => {
    // The first report comes right after observe, so the parent learns the width without a resize.
    // A new onResize on every render would renew the observer each time.
    const observed = new ResizeObserver(([{ contentRect }]) => onResize?.(contentRect.width))
    observed.observe(paper.current!)
    return () => observed.disconnect()
  }, [onResize])
  const openMenu = ({ clientX: left, clientY: top }: MouseEvent) => {
    // Needs the desktop app and a selection that isn't empty, as the copy command takes what is
    // selected in the page.
    if (Environment.isDesktopApp && String(getSelection())) setMenu({ left, top })
  }
  return (
    <div
      ref={paper}
      onContextMenu={openMenu}
      className={styles.paper}
      role="document"
      aria-label={source.name}
      tabIndex={0}
    >
      {children}
      {menu && (
        <ContextMenu at={menu} onClose={() => setMenu(null)}>
          <ActionButton icon="copy" onClick={() => document.execCommand('copy')}>
            {t('buttons.copy')}
          </ActionButton>
        </ContextMenu>
      )}
    </div>
  )
}
