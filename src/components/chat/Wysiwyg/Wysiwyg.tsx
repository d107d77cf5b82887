import { observer } from 'mobx-react-lite'
import { type CSSProperties, type KeyboardEvent, type MouseEvent, useRef, useState } from 'react'
import { attempt } from 'src/components/attempt'
import { useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import { TextInputModal } from 'src/components/UI/TextInputModal/TextInputModal'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { useTranslation } from 'src/components/UI/use-translation'
import { attachFiles, insertData, insertLink } from './insert-data'
import styles from './Wysiwyg.module.css'

const COMMANDS = [
  { command: 'bold', sign: 'B', name: 'buttons.bold' },
  { command: 'italic', sign: 'I', name: 'buttons.italic' },
  { command: 'underline', sign: 'U', name: 'buttons.underline' },
  { command: 'insertUnorderedList', sign: '•', name: 'buttons.bullet_list' },
  { command: 'insertOrderedList', sign: '1.', name: 'buttons.numbered_list' },
] as const

/** The field in which messages are written, with its tools. */
export const Wysiwyg = observer(function Wysiwyg() {
  const t = useTranslation()
  const { editorStore, communicationStore, viewerStore } = useSession()
  const chooser = useRef<HTMLInputElement>(null)
  /** What was selected when the question for a link was opened. */
  const [linked, setLinked] = useState<{ selected: Range | null } | null>(null)
  const { width, height } = communicationStore.cGridResolution
  if (editorStore._editorUiStore.cHideEditor) return null

  const insert = (data: DataTransfer) => {
    insertData(editorStore, data).catch(error => console.error('Nothing was inserted', error))
  }
  const send = attempt(() => communicationStore.queueOutgoingQmailCreation())
  const openLink = () => {
    const selection = getSelection()
    const isInside = editorStore.oEditor?.contains(selection?.anchorNode ?? null)
    setLinked({ selected: isInside && selection ? selection.getRangeAt(0) : null })
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    send()
  }
  const handleClick = ({ target }: MouseEvent) => {
    const tile = (target as HTMLElement).closest<HTMLElement>('[data-url]')
    if (!tile) return
    if (!(target instanceof HTMLButtonElement)) return attempt(() => viewerStore.viewDraft(tile.dataset.url!))()
    const range = document.createRange()
    range.selectNode(tile)
    editorStore.oEditor?.focus()
    getSelection()?.removeAllRanges()
    getSelection()?.addRange(range)
    document.execCommand('delete')
  }

  return (
    <div className={styles.composer}>
      {/* A press must not take the caret out of the field. */}
      <div role="toolbar" className={styles.tools} onMouseDown={event => event.preventDefault()}>
        <IconButton
          icon="generalFile"
          tooltipText={t('buttons.insert_file')}
          onClick={() => chooser.current?.click()}
        />
        <IconButton icon="link" tooltipText={t('buttons.insert_link')} onClick={openLink} />
        {COMMANDS.map(({ command, sign, name }) => (
          <Tooltip key={command} text={t(name)}>
            <button
              type="button"
              className={classNames(styles.sign, styles[command])}
              aria-label={t(name)}
              onClick={() => document.execCommand(command)}
            >
              {sign}
            </button>
          </Tooltip>
        ))}
      </div>
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          const files = [...(target.files ?? [])]
          target.value = '' // the same file can come again
          void attachFiles(editorStore, files)
        }}
      />
      <div
        ref={editorStore.setEditor}
        className={classNames(styles.field, editorStore.cIsEmpty && styles.empty)}
        style={{ '--tile-width': `${width}px`, '--tile-height': `${height}px` } as CSSProperties}
        contentEditable
        dir="auto"
        role="textbox"
        tabIndex={0}
        aria-multiline
        aria-label={t('content.labels.write_message')}
        data-placeholder={t('content.labels.write_message')}
        onInput={editorStore.updateContent}
        onKeyDown={handleKeyDown}
        onClick={handleClick}
        onDragStart={event => event.preventDefault()}
        onPaste={event => {
          event.preventDefault()
          insert(event.clipboardData)
        }}
        onDrop={event => {
          event.preventDefault()
          insert(event.dataTransfer)
        }}
      />
      {linked && (
        <TextInputModal
          title={t('buttons.insert_link')}
          onCancel={() => setLinked(null)}
          onConfirm={text => insertLink(editorStore, linked.selected, text.trim()) && setLinked(null)}
        />
      )}
    </div>
  )
})
