import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import { attempt } from 'src/components/attempt'
import { attachDropped } from 'src/components/chat/Wysiwyg/insert-data'
import { useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import { useTranslation } from 'src/components/UI/use-translation'
import type { WritingField } from 'src/stores/editor/writing-field'
import styles from './ChatUiPanel.module.css'

const hasFiles = (data: DataTransfer | null): data is DataTransfer => Boolean(data?.types.includes('Files'))

/** A browser may tell only with the drop how many there are. */
const countFiles = ({ items }: DataTransfer) => Array.from(items).filter(({ kind }) => kind === 'file').length

/** How many files somebody holds over the panel or the text, which has a page of its own. Null while none are. */
function useHeldFiles(panel: HTMLElement | null, field: WritingField | null): number | null {
  const [held, setHeld] = useState<number | null>(null)
  useEffect(() => {
    if (!panel) return
    const stop = new AbortController()
    const options = { signal: stop.signal, capture: true }
    const text = field?.body.ownerDocument
    /** Over the text the caret goes with the files. */
    let caret: Range | null = null
    const hold = ({ dataTransfer }: DragEvent) => {
      // A picture or tile of a page counts as a file too, but brings its markup.
      if (!hasFiles(dataTransfer) || dataTransfer.types.includes('text/html')) return
      caret ??= field?.getRange().cloneRange() ?? null
      setHeld(countFiles(dataTransfer))
    }
    const end = (place?: EventTarget) => {
      if (caret && place !== text) field?.setRange(caret)
      caret = null
      setHeld(null)
    }
    for (const place of [panel, ...(text ? [text.documentElement] : [])]) {
      place.addEventListener('dragover', hold, options)
      place.addEventListener('drop', () => end(place.ownerDocument), options)
      place.addEventListener('dragleave', event => place.contains(event.relatedTarget as Node | null) || end(), options)
    }
    return () => {
      stop.abort()
      setHeld(null)
    }
  }, [panel, field])
  return held
}

/** Files that are let go anywhere over what it holds go into the message. */
export const FileDrop = observer(function FileDrop({ children }: { children: ReactNode }) {
  const t = useTranslation()
  const { editorStore } = useSession()
  const [panel, setPanel] = useState<HTMLElement | null>(null)
  const isHidden = editorStore._editorUiStore.cHideEditor
  const held = useHeldFiles(panel, editorStore.oEditor)
  const isShown = held !== null && !isHidden

  return (
    <div
      ref={setPanel}
      className={classNames(styles.place, isShown && styles.waiting)}
      // Beside the field the browser would open them, instead of the app or in a tab of their own.
      onDragOver={event => {
        const isBesideField = !(event.target as HTMLElement).isContentEditable
        if (isBesideField && hasFiles(event.dataTransfer)) event.preventDefault()
      }}
      onDrop={event => {
        const { dataTransfer } = event
        if (event.defaultPrevented || !dataTransfer.files.length) return
        event.preventDefault()
        if (isHidden) return
        attempt(() => attachDropped(editorStore, dataTransfer))()
      }}
    >
      {children}
      {isShown && (
        <div className={styles.frame}>
          <p className={styles.notice}>
            <Icon name="generalFile" />
            {t('content.labels.let_go_to_add')}
            {held > 0 && (
              <span className={styles.count}>{t('content.descriptions.connection_event_file', { count: held })}</span>
            )}
          </p>
        </div>
      )}
    </div>
  )
})
