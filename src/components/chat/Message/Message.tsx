/*
 * Draws a message from the outside in: visibility and guard, then the title of its day, then the
 * box with its time, people, content and the thread it answers. Each layer reads the message from
 * context, so a thread can draw its quoted messages with the same component by changing that
 * context. `isChild` and `isLinked` mark quoted messages, which go without day title, status,
 * progress and a thread of their own.
 */
import { observer } from 'mobx-react-lite'
import { useContext, useLayoutEffect, useState } from 'react'
import { getTextScale } from 'src/core/theme/appearance'
import { getDateLocaleFormat, writeDate } from 'src/core/time/date-text'
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { writeIsoTime } from 'src/core/time/possible-time'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { attempt } from '../../attempt'
import { MessageContext, PreviousMessageContext, useMessage, useRoot, useSession } from '../../contexts'
import { classNames } from '../../UI/class-names'
import { Guard } from '../../UI/Guard/Guard'
import { RowGuard } from '../../UI/Guard/RowGuard'
import { IconButton } from '../../UI/IconButton/IconButton'
import { useTranslation } from '../../UI/use-translation'
import styles from './Message.module.css'
import { findFirstTilesEnd } from './first-tiles'
import { FoldButton } from './FoldButton/FoldButton'
import { MessageAccessRequest } from './MessageAccessRequest/MessageAccessRequest'
import { MessageActions } from './MessageActions/MessageActions'
import { MessageContent, RESIZE_CHECK_DELAY_MS } from './MessageContent/MessageContent'
import { MessageDeletionModal } from './MessageDeletionModal/MessageDeletionModal'
import { MessageParticipants } from './MessageParticipants/MessageParticipants'
import { MessageProgress } from './MessageProgress/MessageProgress'
import { MessageReceivers } from './MessageReceivers/MessageReceivers'
import { MessageSender } from './MessageSender/MessageSender'
import { MessageStatus } from './MessageStatus/MessageStatus'
import { useAutoRead } from './use-auto-read'
import { useResizeObserver } from './use-resize-observer'

/** Beyond the height of a collapsed message: room for the head of the one that it answers. */
const THREAD_EXTRA_HEIGHT = 36
/** What a fold hides begins to fade above it. */
const FADE = 24
/**
 * In pixels. Tiles that end further down than this no longer stretch the folded frame.
 */
const MAX_FOLD = 480

export type MessageProps = {
  /** Outside the chat: nothing can be done with it. */
  readonly?: boolean
  /** Lets go of the message that is being answered. */
  onClose?: () => void
  /**
   * Passed on to the content. A folded thread uses it to open when its first message is pressed.
   */
  onContentFrameClick?: () => void
}

/** One message of a chat: a qmail, a call or a request for access. What is wrong with it concerns no other. */
export const Message = observer(function Message(props: MessageProps) {
  // The row is a component of its own so that what it throws while rendering is thrown below the
  // guard. Thrown here, it would pass the guard by and reach the parents.
  const { oVisible, oIsDamaged } = useMessage()
  if (!oVisible) return null
  return (
    <RowGuard text="content.descriptions.message_not_shown" damaged={oIsDamaged}>
      <MessageRow {...props} />
    </RowGuard>
  )
})

const MessageRow = observer(function MessageRow(props: MessageProps) {
  const t = useTranslation()
  const previous = useContext(PreviousMessageContext)
  // All hooks stand above the return for deleted messages, because a message can be deleted while
  // it is on the page and React needs the same hooks at each rendering.
  const { data, isChild, isLinked, cDayTitle } = useMessage()
  // Its text is gone, but a later message still refers to it.
  if (data.type === MessageType.Deleted)
    return <div className={styles.nullified}>{t('content.descriptions.nullified_message')}</div>
  // For the titles A, A, B the first and the third message get a heading. The first of a list has
  // no previous one, and undefined differs from its title.
  const isFirstOfDay = !props.readonly && !isChild && !isLinked && cDayTitle !== previous?.cDayTitle
  return (
    <>
      {isFirstOfDay && <h3 className={styles.day}>{t.text(cDayTitle)}</h3>}
      <MessageBox {...props} />
    </>
  )
})

const MessageBox = observer(function MessageBox({ readonly, onClose, onContentFrameClick }: MessageProps) {
  const t = useTranslation()
  const { userSettingsStore } = useSession()
  const message = useMessage()
  const { data, isChild, isLinked, isOutgoing, oRead, oCaStage, confirmComAccess } = message
  // Missing until the details are loaded; the article then has no label.
  const sender = message.oDetails?.sender
  // Kept as state and not as a ref: setting it renders again, and `useAutoRead` gets the element
  // that did not exist the first time.
  const [box, setBox] = useState<HTMLElement | null>(null)
  useAutoRead(message, box)

  const acceptRequest = attempt(confirmComAccess)
  // Only a message that is itself neither child nor linked draws a thread. The thread lists its
  // messages one below the other, so threads don't nest however long the conversation is.
  return (
    <article
      ref={setBox}
      aria-label={sender ? getContactFullName(sender, false, userSettingsStore.oLastNameIsFirst) : undefined}
      className={classNames(
        styles.message,
        !isOutgoing && styles.incoming,
        isChild && styles.child,
        isLinked && styles.linked,
        !oRead && !isChild && !isLinked && styles.unread,
      )}
    >
      <div className={classNames(styles.when, !message.receivedInTime && styles.late)}>
        {!isChild && !isLinked && <MessageStatus />}
        <Time />
      </div>
      <div className={styles.head}>
        <People />
        <MessageActions readonly={readonly} />
        {onClose && (
          <IconButton
            icon="times"
            className={styles.close}
            tooltipText={t('content.descriptions.unlink_message')}
            onClick={onClose}
          />
        )}
      </div>
      <div className={styles.body}>
        {!isChild && !isLinked && !readonly && (
          // What is written is shown though nobody knew how it fares.
          <Guard instead={null}>
            <MessageProgress />
          </Guard>
        )}
        <MessageContent onContentFrameClick={onContentFrameClick} />
        {!isChild && !isLinked && data.linkedId && <MessageThread />}
        {oCaStage && (
          <MessageAccessRequest isGranted={oCaStage === ComAccessStage.Accepted} onConfirm={acceptRequest} />
        )}
      </div>
      {message.oDeleting && <MessageDeletionModal />}
    </article>
  )
})

/** Quoted messages stand under no day: they show their own. */
const Time = observer(function Time() {
  const { data, isChild, isLinked, cFormattedTime } = useMessage()
  const { cInterfaceLanguage } = useRoot().settingsStore
  // False for a message that isn't quoted, and filtered out below, which leaves the time of day
  // alone.
  const date = (isChild || isLinked) && writeDate(new Date(data.createdAt), getDateLocaleFormat(cInterfaceLanguage))
  return <time dateTime={writeIsoTime(data.createdAt)}>{[date, cFormattedTime].filter(Boolean).join(' ')}</time>
})

/** Who wrote to whom; a press tells more. */
const People = observer(function People() {
  const t = useTranslation()
  const { data, cIsSelf, cIsReady } = useMessage()
  const [isOpen, setIsOpen] = useState(false)
  // Without more to tell, the names stand in a plain div, so the keyboard doesn't stop at a button
  // that does nothing.
  const hasMore = cIsReady && !cIsSelf && data.type !== MessageType.ComAccess
  const people = (
    <>
      <MessageSender />
      <MessageReceivers showMore={hasMore} />
    </>
  )
  if (!hasMore) return <div className={styles.people}>{people}</div>
  const kind = data.type === MessageType.Call ? 'call_participants' : 'receivers'
  return (
    <>
      <button
        type="button"
        aria-label={t(`content.descriptions.${kind}`)}
        className={styles.people}
        onClick={() => setIsOpen(true)}
      >
        {people}
      </button>
      {isOpen && <MessageParticipants onClose={() => setIsOpen(false)} />}
    </>
  )
})

/** What a message answers, and what that one answered. */
const MessageThread = observer(function MessageThread() {
  const t = useTranslation()
  const { chatStore } = useSession()
  const { oChildMessages, oIsThreadOpened, toggleThreadOpened } = useMessage()
  // The inner element has no height limit. Its own height is therefore that of the whole thread,
  // even while the frame around it is cut off.
  const [holder, setHolder] = useState<HTMLElement | null>(null)
  const [isTall, setIsTall] = useState(false)
  const [tilesEnd, setTilesEnd] = useState(0)
  const textHeight = chatStore.cMessageMaxHeight * getTextScale() + THREAD_EXTRA_HEIGHT
  // What was sent is seen whole, unless a long text stands before it.
  const maxHeight = tilesEnd > MAX_FOLD ? textHeight : Math.max(textHeight, tilesEnd + FADE)
  // Both values feed the next rendering. With a text height of 236, tiles that end at 300 raise
  // the limit to 324, and tiles that end at 500 leave it at 236. As `isTall` is measured against
  // the limit of the present rendering, a new `tilesEnd` needs one more round to settle.
  const checkHeight = () => {
    setTilesEnd(Math.ceil(findFirstTilesEnd(holder?.firstElementChild ?? null)))
    setIsTall((holder?.offsetHeight ?? 0) > maxHeight)
  }
  // Runs after every rendering and before the browser paints, so a wrong fold isn't seen. It comes
  // to rest because React doesn't go on rendering for a state that stays the same.
  useLayoutEffect(checkHeight)
  // Catches growth without a rendering here, such as a picture that has loaded.
  useResizeObserver(holder, checkHeight, RESIZE_CHECK_DELAY_MS)

  // There is more if the first quoted message answers another one itself, or if the content is
  // higher than the limit.
  const hasMore = Boolean(oChildMessages[0]?.data.linkedId) || isTall
  const toggle = attempt(toggleThreadOpened)
  // The chain is complete when its last message answers nothing. If it still refers to another, or
  // if there is no message at all, a line says that one was not found.
  const isCut = !oChildMessages.length || Boolean(oChildMessages.at(-1)!.data.linkedId)
  return (
    <section className={styles.thread}>
      <div
        className={classNames(styles.frame, !oIsThreadOpened && hasMore && styles.faded)}
        style={{ maxHeight: oIsThreadOpened ? undefined : maxHeight }}
        // The keyboard has come to what is hidden, and would scroll away whose message it is.
        onScroll={({ currentTarget }) => {
          // Scrolling back below causes a second event, which ends here. Without this it would
          // reach `toggle` again if the thread were still folded.
          if (!currentTarget.scrollTop) return
          currentTarget.scrollTop = 0
          // Scrolling alone opens nothing; the focus has to be inside the frame. An open thread is
          // left open.
          if (!oIsThreadOpened && currentTarget.contains(document.activeElement)) toggle()
        }}
      >
        <div ref={setHolder}>
          {oChildMessages.map((child, index) => (
            <MessageContext key={child.data.id} value={child}>
              <Message onContentFrameClick={!index && !oIsThreadOpened ? toggle : undefined} />
            </MessageContext>
          ))}
          {isCut && <p className={styles.cut}>{t('content.descriptions.child_message_not_found')}</p>}
        </div>
      </div>
      {hasMore && (
        <FoldButton
          icon="arrowDownDual"
          tooltipText={t('content.show_message_conversation')}
          isOpen={oIsThreadOpened}
          onClick={toggle}
        />
      )}
    </section>
  )
})
