import { useVirtualizer } from '@tanstack/react-virtual'
import { observer } from 'mobx-react-lite'
import { type MouseEvent, useCallback, useEffect } from 'react'
import type { PointerRect } from 'src/stores/chat/chat-store'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import { MessageContext, PreviousMessageContext } from '../../contexts'
import { Placeholder } from '../../UI/Placeholder/Placeholder'
import { useTranslation } from '../../UI/use-translation'
import { Message } from '../Message/Message'
import styles from './Chat.module.css'

const MESSAGE_ROW_ESTIMATE_PX = 64
const MESSAGE_LIST_OVERSCAN = 0

type Props = {
  /** Newest first. */
  messages: readonly MessageViewModel[]
  hasFilters: boolean
  /** Nobody knows yet whether there are any. */
  isLoading: boolean
  /** There is a field above in which messages are written. */
  canWrite: boolean
  /** The height of what stands above the list in the scrolling area, in pixels. */
  offset: number
  getScrollEl: () => HTMLElement | null
  onOpenUrl: (url: string) => void
  /** Gets the messages that are drawn; none once the chat has gone. */
  onSee: (messages: readonly MessageViewModel[]) => void
  onChatCtxMenu?: (rect: PointerRect) => void
}

const getPointerRect = ({ clientX, clientY }: MouseEvent): PointerRect => ({
  left: clientX,
  right: window.innerWidth - clientX,
  top: clientY,
  bottom: window.innerHeight - clientY,
})

/** The messages of a chat, of which only those in view are drawn. */
export const Chat = observer(function Chat(props: Props) {
  const { messages, hasFilters, isLoading, canWrite, offset, getScrollEl, onOpenUrl, onSee, onChatCtxMenu } = props
  const t = useTranslation()
  // While it stays the same, the places of the rows needn't be computed again with each frame.
  const getItemKey = useCallback((index: number) => messages[index].data.id, [messages])
  const virtualizer = useVirtualizer({
    count: messages.length,
    getScrollElement: getScrollEl,
    estimateSize: () => MESSAGE_ROW_ESTIMATE_PX,
    getItemKey,
    overscan: MESSAGE_LIST_OVERSCAN,
    scrollMargin: offset,
    // Who reads older messages isn't moved when others come or go above; nothing ever sticks to the end.
    anchorTo: (getScrollEl()?.scrollTop ?? 0) > offset ? 'end' : 'start',
    scrollEndThreshold: -1,
  })
  const shown = virtualizer.getVirtualItems()
  useEffect(() => onSee(shown.map(({ index }) => messages[index])), [shown, messages, onSee])
  useEffect(() => () => onSee([]), [onSee])
  if (!messages.length) {
    if (isLoading) return null
    const kind = hasFilters ? '_filters' : ''
    return (
      <Placeholder
        className={styles.empty}
        icon="clouds"
        title={t(`content.descriptions.no_messages${kind}`)}
        description={hasFilters || canWrite ? t(`content.descriptions.no_messages_text${kind}`) : undefined}
      />
    )
  }

  const openLink = (event: MouseEvent) => {
    const link = (event.target as Element).closest('a')
    if (!link) return
    event.preventDefault()
    onOpenUrl(link.href)
  }
  return (
    <div
      className={styles.list}
      style={{ height: virtualizer.getTotalSize() }}
      onClick={openLink}
      onContextMenu={event => onChatCtxMenu?.(getPointerRect(event))}
    >
      <div style={{ transform: `translateY(${(shown[0]?.start ?? offset) - offset}px)` }}>
        {shown.map(({ index, key }) => (
          <div key={key} data-index={index} ref={virtualizer.measureElement}>
            <PreviousMessageContext value={messages[index - 1] ?? null}>
              <MessageContext value={messages[index]}>
                <Message />
              </MessageContext>
            </PreviousMessageContext>
          </div>
        ))}
      </div>
    </div>
  )
})
