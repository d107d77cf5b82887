/*
 * Shows a message that may hold several parts, each either a translation key with values or plain
 * text. The parts are translated one by one and joined by spaces.
 */
import { i18n } from 'src/core/language/i18n'
import { MESSAGE_SEPARATOR, parseMessage } from 'src/core/language/message-text'
import { classNames } from '../class-names'
import { type Translate, useTranslation } from '../use-translation'
import styles from './ErrorMessage.module.css'

function translateParts(text: string, t: Translate): string {
  const parts = text.split(MESSAGE_SEPARATOR).map(part => {
    const { message, options } = parseMessage(part)
    // An unknown part is returned whole, not as parsed: "Server: a.b?c=1" keeps its "?c=1".
    return i18n.find(message) !== undefined ? t.text(message, options) : part
  })
  return parts.join(' ')
}

type Props = { message: string; id?: string; className?: string }

/** The red text under a field or a form. */
export function ErrorMessage({ message, id, className }: Props) {
  const t = useTranslation()
  return (
    <span id={id} role="alert" className={classNames(styles.message, className)}>
      {translateParts(message, t)}
    </span>
  )
}
