/*
 * Joins the editor, which lives in a frame with its own document, to the rest of the app.
 * useWritingField fills the holder element and is given two sets of callbacks: actions for the
 * toolbar and menus, and events for what happens in the text. These pass the work on to the
 * editor's stores, the viewer and sendMessage. Until the store has an oEditor, a loader or the
 * hook's notice is shown; FieldStyler and TileMenu wait for it or for a chosen tile.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { attempt } from 'src/components/attempt'
import { sendMessage } from 'src/components/chat/send-message'
import { useRoot, useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { Loader } from 'src/components/UI/Loader/Loader'
import { applyTheme } from 'src/components/UI/theme'
import { TEXT_SIZES } from 'src/core/theme/appearance'
import { AttachmentType, type CapturedType } from 'src/core/media/file-types'
import { Environment } from 'src/core/environment/environment'
import { toFileLinks } from 'src/stores/editor/file-links'
import { HTML_MIME } from 'src/stores/editor/insert-kind'
import { TILES } from 'src/stores/editor/tiles/tile-classes'
import { attachFiles, insertData } from './insert-data'
import { TileMenu } from './TileMenu'
import { useWritingField } from './use-writing-field'
import styles from './Wysiwyg.module.css'

/** The text has a page of its own, which wears what the app wears. */
const FieldStyler = observer(function FieldStyler() {
  const { themeStore, settingsStore, setWindowIsFocused } = useRoot()
  const { oEditor } = useSession().editorStore
  const { cPalettes, oDarkTheme } = themeStore
  const { size } = TEXT_SIZES[settingsStore.cInterfaceTextSize]
  useEffect(() => {
    if (!oEditor) return
    // Styles of the app's document don't reach into the frame, so palette and text size are set on
    // its own root. fit() comes last, once both are in place, and again when one of them changes.
    const page = oEditor.body.ownerDocument
    applyTheme(cPalettes, oDarkTheme, page)
    page.documentElement.style.fontSize = `${size}px`
    oEditor.fit()
  }, [oEditor, cPalettes, oDarkTheme, size])
  useEffect(() => {
    // Focus moving into the frame blurs the app's window, though the person is still here. Without
    // these listeners useAutoRead would take the app for unfocused while somebody writes.
    const page = oEditor?.body.ownerDocument.defaultView
    if (!page) return
    const stop = new AbortController()
    // Whoever writes has left the app's own page, but not its window.
    page.addEventListener('focus', () => setWindowIsFocused(true), { signal: stop.signal })
    page.addEventListener('blur', () => setWindowIsFocused(false), { signal: stop.signal })
    return () => stop.abort()
  }, [oEditor, setWindowIsFocused])
  return null
})

/** The text has a page of its own, where the app's shortcuts would go unheard. */
function passOn(event: KeyboardEvent) {
  // The event serves as the init of its copy, so key, modifiers and cancelable carry over.
  // dispatchEvent gives false when a listener has prevented the copy; then the original is
  // prevented too, and the browser doesn't act on the same keys.
  if (!document.dispatchEvent(new KeyboardEvent('keydown', event))) event.preventDefault()
}

/** The field in which messages are written, with its tools. */
export const Wysiwyg = observer(function Wysiwyg() {
  const session = useSession()
  const { editorStore } = session
  const { _editorUiStore: ui, _editorLinksStore: links, _editorFilesStore: files } = editorStore
  const holder = useRef<HTMLDivElement>(null)
  const chooser = useRef<HTMLInputElement>(null)

  const insert = (data: DataTransfer, isPlain?: boolean) => attempt(() => insertData(editorStore, data, isPlain))()
  /** On a phone it would cover what opens. */
  const hideKeyboard = () => {
    if (Environment.isMobileOs) editorStore.oEditor?.frame.blur()
  }
  const record = (type: CapturedType) => () => {
    hideKeyboard()
    editorStore.openMediaRecorder(type)
  }
  const handleClick = (event: MouseEvent) => {
    const target = event.target as Element
    // Other mouse buttons are ignored. When toggleTileActions answers true, the click has been
    // dealt with, and closing the menu or opening the tile would undo or double that.
    if (event.button !== 0 || ui.toggleTileActions(target)) return
    ui.closeTileActions()
    // The click may land on something inside a tile, so the tile is sought upwards. Outside of
    // tiles both values are undefined, and a plain link can still match below.
    const { url, linkPreviewUrl } = target.closest<HTMLElement>(TILES)?.dataset ?? {}
    if (url) {
      hideKeyboard()
      return attempt(() => session.viewerStore.viewDraft(url))()
    }
    // The attribute gives the address as it was written, whereas the href property would resolve
    // it against the frame's page.
    const address = linkPreviewUrl ?? target.closest('a[href]')?.getAttribute('href')
    if (!address) return
    event.preventDefault()
    links.open(address)
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    // The tile under an open menu may be what is deleted. The key itself goes on to the checks
    // below.
    if (/^(Backspace|Delete)$/.test(event.key)) ui.closeTileActions()
    // While an input method composes, its keys belong to the composition and aren't offered to
    // takeBack. A true answer uses up the key.
    if (!event.isComposing && editorStore._editorLinkPreviewStore.takeBack(event.key)) return event.preventDefault()
    // Ctrl+K has a key of one character and goes to the app. Ctrl+Enter has the key "Enter", isn't
    // passed on, and is also kept from opening the tile's menu.
    if (event.ctrlKey && event.key.length === 1) return passOn(event)
    const tile = event.key === 'Enter' && !event.ctrlKey && !event.metaKey && ui.getChosenTile()
    if (!tile) return
    event.preventDefault()
    ui.openTileActions(tile)
  }
  const notice = useWritingField(holder, editorStore, {
    actions: {
      takePhoto: record(AttachmentType.Image),
      recordVideo: record(AttachmentType.Video),
      recordAudio: record(AttachmentType.Audio),
      insertFile: () => {
        hideKeyboard()
        chooser.current?.click()
      },
      openLink: links.openInsertLink,
      createPdf: attempt(editorStore.handleDownloadEditorPdf),
      // Only brings up the warning; deleteSelection below acts without one.
      clear: () => ui.setShowDeleteWarning(true),
      deleteSelection: ui.deleteSelection,
      preview: ui.openPreview,
    },
    events: {
      onSend: attempt(() => sendMessage(session)),
      onClick: handleClick,
      // Reports to the viewer which drafted DICOM tile is pointed at. The dicom attribute may be
      // empty and still counts, hence the comparison with undefined.
      onPoint: target => {
        const { url, dicom } = target.closest<HTMLElement>(TILES)?.dataset ?? {}
        if (url && dicom !== undefined) session.viewerStore.board.oPart?.approached.pointAtDraft(url)
      },
      onKeyDown: handleKeyDown,
      onData: insert,
      // Where toFileLinks gives nothing, the copied HTML stays as the editor made it.
      onCopy: data => {
        // A browser doesn't know where its files lie.
        const html = Environment.isWeb ? null : toFileLinks(data.getData(HTML_MIME), files.urlToFileInput)
        if (html) data.setData(HTML_MIME, html)
      },
    },
  })

  return (
    <div className={classNames(styles.composer, ui.cHideEditor && styles.hidden)}>
      <div ref={holder} />
      {!editorStore.oEditor && <div className={styles.loading}>{notice ?? <Loader transparent />}</div>}
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          // Copied into an array first, because resetting the value empties the input's own list.
          const files = [...(target.files ?? [])]
          target.value = '' // the same file can come again
          attempt(() => attachFiles(editorStore, files))()
        }}
      />
      <FieldStyler />
      <TileMenu />
    </div>
  )
})
