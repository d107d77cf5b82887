/*
 * Puts the last event of a chat into an icon and a few words, and tells whether two moments share
 * a calendar day. Neither function keeps state, so the result depends on the arguments and the
 * translator alone. The event's type picks the icon and the ending of a translation key; the
 * event's data, or a duration worked out for calls, fill in the options.
 */
import { formatDuration, toWallClock } from 'src/core/language/formatters'
import type { KeyUnder, TextKey } from 'src/core/language/i18n'
import { ComAccessStage, type LastEvent, LastEventType } from 'src/core/records/message-enums'
import type { TimeZone } from 'src/core/time/time-zones'
import type { IconName } from '../../UI/Icon/Icon'
import type { Translate } from '../../UI/use-translation'

const DAY = 86_400_000

/** By the same clock as the time that is shown. */
export function isToday(time: number, now: number, timezone?: TimeZone): boolean {
  // Counts whole days on the shifted clock, so 23:59:50 and 00:00:10 in the given zone get
  // neighboring numbers. Dividing the raw timestamps instead would move the change of day to
  // midnight UTC for everyone.
  const [day, today] = [time, now].map(moment => Math.floor(toWallClock(moment, timezone).getTime() / DAY))
  return day === today
}

type Preview = { icon?: IconName; text: string }

/** An event of a chat in a few words. */
export function getEventPreview(event: LastEvent, t: Translate): Preview {
  // Takes just the ending of the key: 'file' leads to content.descriptions.connection_event_file.
  // Spreading undefined gives an empty object, so the options may be left out.
  const say = (name: KeyUnder<'content.descriptions.connection_event'>, options?: object) =>
    t(`content.descriptions.connection_event_${name}`, { ...options })
  // A duration of 0 means that no conversation took place; the translated reason then fills the
  // same option, and the sentence around it needs no second version.
  const lasted = (duration: number, otherwise: TextKey) => ({
    duration: duration ? formatDuration(duration) : t(otherwise),
  })
  switch (event.type) {
    case LastEventType.Text:
      // The message itself, untranslated even if it happens to look like a key.
      return { text: event.data.text }
    case LastEventType.Image:
      return { icon: 'imageTiny', text: say('image', event.data) }
    case LastEventType.Audio:
      return { icon: 'audio', text: say('audio', event.data) }
    case LastEventType.Video:
      return { icon: 'videoCamera', text: say('video', event.data) }
    case LastEventType.File:
      return { icon: 'file', text: say('file', event.data) }
    case LastEventType.Multimedia:
      return { icon: 'multiMedia', text: say('multimedia') }
    case LastEventType.InCall:
      return { icon: 'inCall', text: say('incoming_call', lasted(event.data.duration, 'content.canceled_call')) }
    case LastEventType.OutCall: {
      // Matters just when the duration is 0. Incoming calls don't look at declined and name the
      // same reason either way.
      const unanswered = event.data.declined ? 'content.canceled_call' : 'content.no_answer'
      return { icon: 'outCall', text: say('outgoing_call', lasted(event.data.duration, unanswered)) }
    }
    case LastEventType.MissedCall:
      return { icon: 'missedCall', text: say('missed_call') }
    case LastEventType.ComAccess:
      return event.data.stage === ComAccessStage.New
        ? { icon: 'hand', text: say('communication_requested') }
        : { icon: 'lockInactiveDisabled', text: say('access_granted') }
    default:
      // A newer device may store kinds of events that this one doesn't know.
      return { text: '' }
  }
}
