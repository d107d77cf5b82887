/*
 * Puts the chat together: header, selection, notes and one scrolling element that holds the
 * composer on top and the messages below it, newest first. Scrolling drives the loading: near the
 * bottom older messages are fetched, near the top newer ones. The scrolling element is kept in
 * chatStore, where effects and handlers read it, while the height of the part above the messages
 * is measured here and serves as the offset at which they begin. With several addressees, or
 * without an active chat, a placeholder replaces the messages.
 */
import { observer } from 'mobx-react-lite'
import { useCallback, useEffect, useState } from 'react'
import { Chat } from 'src/components/chat/Chat/Chat'
import chat from 'src/components/chat/Chat/Chat.module.css'
import { ChatContextMenu } from 'src/components/chat/ChatContextMenu/ChatContextMenu'
import { ChatPanel } from 'src/components/chat/ChatPanel/ChatPanel'
import { Message } from 'src/components/chat/Message/Message'
import { CHAT_SCROLL_ELEMENT_ID } from 'src/components/chat/Message/use-auto-read'
import { Wysiwyg } from 'src/components/chat/Wysiwyg/Wysiwyg'
import { SelectionManager } from 'src/components/contacts/SelectionManager/SelectionManager'
import { MessageContext, useSession } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { OverlayLoader } from 'src/components/UI/Preloader/Preloader'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import { areAllOn } from 'src/stores/chat/chat-filters'
import { ChatHeader } from './ChatHeader'
import { ChatNotes } from './ChatNotes'
import styles from './ChatUiPanel.module.css'
import { FileDrop } from './FileDrop'

/**
 * Distance from the bottom at which older messages are asked for, before the reader gets to the
 * end.
 */
const LOAD_MORE_DISTANCE_PX = 300
/** On the way back nobody should come to the composer while newer messages are still to be read. */
const LOAD_NEWER_DISTANCE_PX = 3000

/**
 * Covers the panel while a message is being sent, a call is being made or the editor has tasks
 * loading. If the message being sent asks for both a loader and a notice, the overlay stays away,
 * even when one of the other two would call for it.
 */
const Busy = observer(function Busy() {
  const { communicationStore, callManagerStore, editorStore } = useSession()
  const { showLoader, showInfo } = communicationStore.oSendingMessage ?? {}
  if (showLoader && showInfo) return null // a notice stands in its place
  return (showLoader || callManagerStore.oMakingCall || editorStore.cHasLoadingTasks) && <OverlayLoader />
})

const LinkedMessage = observer(function LinkedMessage() {
  const { oLinkedMessage, unlinkMessage } = useSession().chatStore
  return (
    oLinkedMessage && (
      <div className={styles.linked}>
        <MessageContext value={oLinkedMessage}>
          <Message onClose={unlinkMessage} />
        </MessageContext>
      </div>
    )
  )
})

/** Where the messages of a chat are read and new ones are written. */
export const ChatUiPanel = observer(function ChatUiPanel() {
  const t = useTranslation()
  const session = useSession()
  const { chatStore, editorStore, dashboardSearch } = session
  const { oResults, oFilters, oPeriod, oChatElement, oSearchPhrase } = chatStore
  // Kept in state rather than in a ref, so that mounting the element renders again and the effect
  // that measures it runs.
  const [block, setBlock] = useState<HTMLElement | null>(null)
  const [offset, setOffset] = useState(0)
  const [isScrolled, setIsScrolled] = useState(false)
  const messages = oResults?.messages ?? []
  const chatId = oResults?.chatId
  const isForSeveral = Boolean(dashboardSearch.oMultiselection) || !chatStore.cActiveChat
  const isComposerHidden = editorStore._editorUiStore.cHideEditor
  // Either end of a period or a single filter switched off is enough to count as filtered.
  const hasFilters = Object.values(oPeriod).some(Boolean) || !areAllOn(oFilters)

  // The observer reports once as soon as it starts to observe, so the offset needs no first
  // measurement of its own. Later it follows the composer as it grows and shrinks.
  useEffect(() => {
    if (!block) return
    const observed = new ResizeObserver(() => setOffset(block.offsetHeight))
    observed.observe(block)
    return () => observed.disconnect()
  }, [block])
  // Another chat starts at the top, where its newest messages are. More messages in the same chat
  // leave the id alone and so don't move the reader.
  useEffect(() => {
    if (chatId) chatStore.oChatElement?.scrollTo(0, 0)
  }, [chatId, chatStore])

  const readOlder = useCallback(() => {
    chatStore.getMessages().catch(error => console.error('Older messages could not be read', error))
  }, [chatStore])
  // Each batch that arrives changes messages.length and runs this again, until the content is
  // taller than the element or a batch adds nothing. An empty chat, or an element without height,
  // asks for nothing.
  useEffect(() => {
    const { scrollHeight = 0, offsetHeight = 0 } = chatStore.oChatElement ?? {}
    // On a tall screen there may be nothing to scroll yet.
    if (messages.length && offsetHeight && scrollHeight <= offsetHeight) readOlder()
  }, [messages.length, chatId, chatStore, readOlder])

  const handleScroll = () => {
    const { scrollHeight = 0, scrollTop = 0, offsetHeight = 0 } = oChatElement ?? {}
    setIsScrolled(scrollTop > 0)
    // With a scrollHeight of 5000 and an offsetHeight of 800, older messages are asked for from a
    // scrollTop of 3900: 5000 - (3900 + 800) = 300.
    if (scrollHeight - (scrollTop + offsetHeight) <= LOAD_MORE_DISTANCE_PX) readOlder()
    // When the list is cut and the reader has come up to the composer, the view jumps to the
    // newest messages instead of loading page by page. Otherwise newer ones are fetched within
    // 3000 pixels below the offset: with an offset of 200, up to a scrollTop of 3200.
    if (oResults?.isCut && scrollTop <= offset) chatStore.goToNewest()
    else if (scrollTop - offset <= LOAD_NEWER_DISTANCE_PX) {
      chatStore.pages.getNewerMessages().catch(error => console.error('Newer messages could not be read', error))
    }
    // Runs on every scroll event, whether or not anything is loaded.
    editorStore._editorUiStore.closeTileActions()
    editorStore.oEditor?.follow()
  }

  return (
    <FileDrop>
      <Busy />
      <ChatHeader />
      <SelectionManager />
      <ChatNotes />
      <div className={styles.area}>
        <div
          id={CHAT_SCROLL_ELEMENT_ID}
          ref={chatStore.setChatElement}
          className={styles.scroll}
          onScroll={handleScroll}
        >
          <div ref={setBlock}>
            <Wysiwyg />
            <LinkedMessage />
            {!isForSeveral && <ChatPanel />}
          </div>
          {isForSeveral ? (
            <Placeholder
              className={chat.empty}
              icon="selectAllParticpants"
              title={t('content.descriptions.several_addressees_title')}
              description={t('content.descriptions.several_addressees_desc')}
            />
          ) : (
            <Chat
              messages={messages}
              hasFilters={hasFilters}
              isLoading={Boolean(oResults?.loading)}
              canWrite={!isComposerHidden && !oSearchPhrase}
              offset={offset}
              getScrollEl={() => chatStore.oChatElement}
              onOpenUrl={url => void session.openExternalUrl(url)}
              onSee={chatStore.pages.setInSight}
              onChatCtxMenu={Environment.isDesktopApp ? chatStore.openCtxMenu : undefined}
            />
          )}
        </div>
        {isScrolled && messages.length > 0 && (
          <Button
            icon="scrollUp"
            className={styles.up}
            tooltipText={t('buttons.scroll_up')}
            onClick={chatStore.goToNewest}
          />
        )}
      </div>
      <ChatContextMenu />
    </FileDrop>
  )
})
