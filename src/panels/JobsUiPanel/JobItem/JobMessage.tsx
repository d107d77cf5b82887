/*
 * Reads a message from the database and shows it read-only, through a view model that lives as
 * long as the effect that made it. Until a record is found nothing is drawn.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { MessageContext, useSession } from 'src/components/contexts'
import { Message } from 'src/components/chat/Message/Message'
import { MessageViewModel } from 'src/stores/chat/message-view-model'

/** The message that a job is about, as it is stored here. */
export const JobMessage = observer(function JobMessage({ messageId }: { messageId: string }) {
  const session = useSession()
  const [message, setMessage] = useState<MessageViewModel | null>(null)
  useEffect(() => {
    let shown: MessageViewModel | undefined
    let isOver = false
    session.db.Message.read.single(messageId).then(
      record => {
        // The answer can come after the cleanup has run; a model made then would never be
        // destroyed.
        if (!record || isOver) return
        shown = new MessageViewModel(null, record, session)
        setMessage(shown)
      },
      () => undefined, // the database layer has told of it
    )
    return () => {
      isOver = true
      // A new messageId also ends up here, so the old model is gone before the next one is made.
      shown?.destroy()
      setMessage(null)
    }
  }, [session, messageId])
  if (!message) return null
  return (
    <MessageContext value={message}>
      <Message readonly />
    </MessageContext>
  )
})
