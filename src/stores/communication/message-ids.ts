import { bind } from 'src/core/base/decorators'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import { MessageType } from 'src/core/records/message-enums'
import type { MessageRecord, TextName } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { bindId, getTextDigest, getWireId } from './bound-ids'
import type { DeletedMessages } from './deleted-messages'
import { getLook } from './file-look'

const SIDE_BY_SIDE = 10

/** Says which stored message an id from another device means: whoever names an id speaks of their own message only. */
export class MessageIds {
  constructor(
    private readonly session: Pick<SessionStore, 'db' | 'userId' | 'chatStore'>,
    private readonly deleted: DeletedMessages,
  ) {}

  private read(id: string) {
    return this.session.db.Message.read.single(id)
  }

  private authorOf({ senderId }: MessageRecord) {
    return senderId ?? this.session.userId
  }

  /** An author can tell different people different things under one id. Earlier versions name no digest. */
  private async hasText(message: MessageRecord, digest: string | undefined): Promise<boolean> {
    if (!digest || message.type === MessageType.Deleted) return true
    return (await getTextDigest(message, await this.session.db.File.read.byMessageId(message.id))) === digest
  }

  /** Which of its author's texts stands here; undefined when none does. */
  @bind async nameText(id: string): Promise<TextName | undefined> {
    const message = await this.read(id)
    if (!message || message.type === MessageType.Deleted) return undefined
    const { db } = this.session
    const files = await db.File.read.byMessageId(id)
    // A preview is seen long before its file is checked.
    const looks = workSideBySide(files, SIDE_BY_SIDE, file => getLook(db.files, file))
    const [digest, ...seen] = await Promise.all([getTextDigest(message, files), ...looks])
    return { senderId: this.authorOf(message), digest, looks: seen }
  }

  /** Of a message that stands for itself, whether it is here or still to come. */
  @bind async findMessage(id: string, authorId: string, digest?: string): Promise<string> {
    const bound = bindId(authorId, id)
    const [apart, stored] = await Promise.all([this.read(bound), this.read(id)])
    if (apart && (await this.hasText(apart, digest))) return bound
    if (!stored) {
      // Answers to another text came first: nobody's agreement stands over what its author tells later.
      const texts = await this.session.db.Message.read.linkedTexts(id)
      const isMeant = (text: TextName) => text.senderId === authorId && (!digest || text.digest === digest)
      return texts.every(isMeant) ? id : bound
    }
    const isOther =
      stored.type === MessageType.Deleted
        ? !stored.child && (await this.deleted.isOfOthers(id, authorId))
        : this.authorOf(stored) !== authorId || !(await this.hasText(stored, digest))
    return isOther ? bound : id
  }

  private async isMeant(message: MessageRecord, { senderId, digest }: TextName): Promise<boolean> {
    return this.authorOf(message) === senderId && (await this.hasText(message, digest))
  }

  /** The first place that is free or has this very text: nobody's quotation stands for what they quote later. */
  private async findRoom(places: readonly string[], carrierId: string, text?: TextName): Promise<string> {
    for (const place of places) {
      const stored = await this.read(place)
      if (!text || !stored || stored.type === MessageType.Deleted || (await this.isMeant(stored, text))) return place
    }
    return bindId(carrierId, places[0])
  }

  /** For `carrierId`, a new message that links to this one. What others have quoted under the id is no substitute. */
  @bind async findLink(id: string, speakerId: string, carrierId: string, linked?: TextName): Promise<string> {
    const stored = await this.read(id)
    const apart = bindId(speakerId, id)
    if (linked && stored && !stored.child) {
      const found = await this.findMessage(id, linked.senderId, linked.digest)
      if (found === id) return id
      // Their author may have told something else there, too.
      const other = await this.read(found)
      const isFound = other && (other.type === MessageType.Deleted || (await this.isMeant(other, linked)))
      return isFound ? found : this.findRoom([apart], carrierId, linked)
    }
    if (stored && !stored.child) return id
    const speakers = await this.session.db.Message.read.linkersIds(id)
    const isSpeakers = speakers.every(other => (other ?? this.session.userId) === speakerId)
    return this.findRoom(isSpeakers ? [id, apart] : [apart], carrierId, linked)
  }

  /** Of a message that is brought because `carrier` links to it; null when it doesn't. What it means is settled with it. */
  @bind async findQuotation(id: string, carrier: MessageRecord): Promise<string | null> {
    const { linkedId, linked } = carrier
    if (!linkedId || getWireId(linkedId) !== id) return null
    const stored = await this.read(linkedId)
    if (!linked || !stored || stored.type === MessageType.Deleted || (await this.isMeant(stored, linked)))
      return linkedId
    const bound = bindId(linked.senderId, id)
    const apart = await this.read(bound)
    const isHere = apart && !apart.child && (await this.isMeant(apart, linked))
    const found = isHere ? bound : await this.findRoom([bindId(this.authorOf(carrier), id)], carrier.id, linked)
    await this.session.db.Message.update.linkedId(carrier.id, found)
    this.session.chatStore.handleLinkChange(carrier.id, found)
    return found
  }
}
