import type { MessageContentPayload } from './peer-messages'
import { readMessageContent } from './read-peer-message'

/** Of the joined slices, in characters. */
const MAX_LENGTH = 16 * 1_048_576

/** Damaged, or of a kind that only later versions know. */
export class UnreadableContent extends Error {}

/** Content that is too long for one frame, while it arrives. */
export class SlicedContent {
  private slices: string[] = []
  private length = 0

  clear() {
    this.slices = []
    this.length = 0
  }

  add(slice: string) {
    this.length += slice.length
    if (this.length <= MAX_LENGTH) this.slices.push(slice)
  }

  take(): MessageContentPayload {
    const payload = readMessageContent(this.slices.join(''))
    this.clear()
    if (!payload) throw new UnreadableContent()
    return payload
  }
}
