import { observer } from 'mobx-react-lite'
import { type MouseEvent, useEffect, useRef, useState } from 'react'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { ContextMenu } from 'src/components/UI/ContextMenu/ContextMenu'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment'
import type { ViewerTextStore } from 'src/stores/viewer/viewer-text-store'
import styles from './TextView.module.css'
import { drawText } from './text-picture'
import type { ViewProps } from './view-props'

/** The start of a text file, with its lines and columns. */
export const TextView = observer(function TextView({ source, store, tile }: ViewProps<ViewerTextStore>) {
  const t = useTranslation()
  const paper = useRef<HTMLDivElement>(null)
  const text = useRef<HTMLPreElement>(null)
  useEffect(
    () => store.registerControls(tile, { takeScreenshot: () => drawText(paper.current!, text.current!) }),
    [store, tile],
  )
  const [menu, setMenu] = useState<{ left: number; top: number } | null>(null)
  const openMenu = ({ clientX: left, clientY: top }: MouseEvent) => {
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
      <pre ref={text} className={styles.text} dir="auto">
        {store.oText}
      </pre>
      {store.oIsCut && <p className={styles.end}>{t('content.labels.text_start_only')}</p>}
      {menu && (
        <ContextMenu at={menu} onClose={() => setMenu(null)}>
          <ActionButton icon="copy" onClick={() => document.execCommand('copy')}>
            {t('buttons.copy')}
          </ActionButton>
        </ContextMenu>
      )}
    </div>
  )
})
