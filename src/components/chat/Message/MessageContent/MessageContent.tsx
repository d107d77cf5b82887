/*
 * Shows the content of a message by moving its ready DOM element into a div that React keeps
 * empty, with file tiles and link previews below. A layout effect places the element, then calls
 * updateContentCollapsable and highlightHTMLText; a resize observer repeats the first of these
 * later. Whether the text is cut, whether a click opens it and whether there is a fold button all
 * follow from oIsContentOpened and oIsContentCollapsable. Copying inside the holder bypasses the
 * browser's own result and goes through cloneSelected and getClipboardContent.
 */
import 'src/core/html/letter.css'
import { observer } from 'mobx-react-lite'
import { type ClipboardEvent, type CSSProperties, useLayoutEffect, useState } from 'react'
import { MessageFileContext, useMessage, useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { useTranslation } from 'src/components/UI/use-translation'
import { TEXT_SIZES } from 'src/core/theme/appearance'
import { Environment } from 'src/core/environment/environment'
import { FilePreview } from '../FilePreview/FilePreview'
import { FoldButton } from '../FoldButton/FoldButton'
import { LinkPreview } from '../LinkPreview/LinkPreview'
import { useResizeObserver } from '../use-resize-observer'
import { cloneSelected, getClipboardContent } from './copy-content'
import { useRowsInSight } from './use-rows-in-sight'
import styles from './MessageContent.module.css'

/** What a late check adds moves the messages below: it must not come when somebody reads them. */
export const RESIZE_CHECK_DELAY_MS = 100

/**
 * Given, it takes the place of opening by click; keyboard focus still opens a collapsed message.
 */
type Props = { onContentFrameClick?: () => void }

/** What somebody wrote, with its files and links. */
export const MessageContent = observer(function MessageContent({ onContentFrameClick }: Props) {
  const t = useTranslation()
  const { chatStore } = useSession()
  const message = useMessage()
  // The functions are called without the message in front of them, here and in the effects, so
  // they must work detached from it.
  const { oIsContentOpened, oIsContentCollapsable, toggleContentOpened, updateContentCollapsable } = message
  const { isChild, highlightHTMLText, highlightName } = message
  const contentEl = message.oDetails?.contentEl
  // State and not a ref: setting it renders again, and the effect below then runs with the div at
  // hand.
  const [container, setContainer] = useState<HTMLElement | null>(null)

  // A layout effect runs before the browser paints, so the div isn't seen empty first.
  useLayoutEffect(() => {
    if (!container || !contentEl) return
    // Parsed once: the element moves to wherever the message is drawn.
    if (!container.contains(contentEl)) container.replaceChildren(contentEl)
    // Both calls come after the element has been put in place, so that they find it where it is
    // drawn.
    updateContentCollapsable()
    highlightHTMLText()
    // Else it would keep all that was drawn around it.
    return () => {
      // The same element may by now stand in another container. Removing it without this check
      // would take it away from there.
      if (container.contains(contentEl)) contentEl.remove()
    }
  }, [container, contentEl, updateContentCollapsable, highlightHTMLText])
  useRowsInSight(contentEl)
  useResizeObserver(container, updateContentCollapsable, RESIZE_CHECK_DELAY_MS)
  if (!contentEl) return null

  // A short message that nobody has opened has the class "cut" but isn't collapsed: it gets no
  // button and needs no opening.
  const isCollapsed = !oIsContentOpened && oIsContentCollapsable
  // Undefined for open content, so a click in it doesn't fold it again; only the button does that.
  const openContent = isCollapsed && !isChild ? () => toggleContentOpened(true) : undefined
  const copy = (event: ClipboardEvent) => {
    const selection = document.getSelection()
    // Leaving before preventDefault lets the browser copy in its own way.
    if (!selection?.rangeCount) return
    const selected = cloneSelected(selection.getRangeAt(0))
    const { html, text } = getClipboardContent(selected, message.oFilesMap, Environment.isApp)
    // Without this the browser would ignore what is set below and write its own copy of the
    // selection.
    event.preventDefault()
    event.clipboardData.setData('text/html', html)
    event.clipboardData.setData('text/plain', text)
  }
  return (
    <div className={styles.holder} onCopy={copy}>
      {chatStore.oSearchPhrase && (
        <style>{`::highlight(${CSS.escape(highlightName)}){background:var(--warning);color:var(--surface)}`}</style>
      )}
      {/* For the mouse and the finger. The keyboard has the button, and doesn't end up in what can't be seen. */}
      <div
        onClick={onContentFrameClick ?? openContent}
        onFocus={({ target }) => target.matches(':focus-visible') && openContent?.()}
      >
        <div
          ref={setContainer}
          dir="auto"
          className={classNames(
            'letter',
            styles.content,
            !oIsContentOpened && styles.cut,
            isCollapsed && styles.collapsed,
          )}
          style={{ '--lines-height': `${chatStore.cMessageMaxHeight / TEXT_SIZES.Original.size}rem` } as CSSProperties}
        />
        {[...message.oFilesMap].map(([id, file]) => (
          <MessageFileContext key={id} value={file}>
            <FilePreview />
          </MessageFileContext>
        ))}
        {[...message.oLinksMap].map(([key, link]) => (
          <LinkPreview key={key} {...link} />
        ))}
      </div>
      {!isChild && oIsContentCollapsable && (
        <FoldButton
          icon="arrowDown"
          tooltipText={t('content.descriptions.message_toggle')}
          isOpen={oIsContentOpened}
          onClick={() => toggleContentOpened()}
        />
      )}
    </div>
  )
})
