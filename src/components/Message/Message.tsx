import { observer } from 'mobx-react-lite'
import { useMessage } from '../contexts'

export type MessageProps = {
  /** Outside the chat: nothing can be done with it. */
  readonly?: boolean
  /** Lets go of the message that is being answered. */
  onClose?: () => void
  onContentFrameClick?: () => void
}

/** One message of a chat: a qmail, a call or a request for access. */
export const Message = observer(function Message(_props: MessageProps) {
  const { oVisible, cFormattedTime } = useMessage()
  if (!oVisible) return null
  return <article>{cFormattedTime}</article>
})
