/*
 * Turns a chat event into the words of a desktop notice: a text is shown as it stands, while media
 * get a translated phrase filled in from the event's data.
 */
import { type TextKey, translate } from 'src/core/language/i18n'
import { type LastEvent, LastEventType } from 'src/core/records/message-enums'

/**
 * Partial, as not every event type has a phrase: the lookup below may give undefined, which is
 * checked before translating.
 */
const COUNTED: Partial<Record<LastEventType, TextKey>> = {
  [LastEventType.Image]: 'content.descriptions.connection_event_image',
  [LastEventType.Audio]: 'content.descriptions.connection_event_audio',
  [LastEventType.Video]: 'content.descriptions.connection_event_video',
  [LastEventType.File]: 'content.descriptions.connection_event_file',
  [LastEventType.Multimedia]: 'content.descriptions.connection_event_multimedia',
}

/** What the desktop's notice says of a message that has come. */
export function getNotificationContentFromEvent({ type, data }: LastEvent): string {
  if (type === LastEventType.Text) return data.text
  const key = COUNTED[type]
  return key ? translate(key, { ...data }) : ''
}
