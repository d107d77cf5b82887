import { bind } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { ListType } from 'src/core/records/record-enums'
import type { MessageRecord } from 'src/storage/records'
import type { ParticipantsLists } from '../selection/participants'
import { getAnswerLists, getEverybody } from './message-addressees'
import type { MessageViewModel } from './message-view-model'

/** Begins messages to those whom a message came from or went to, most of them with a link to it. */
export class MessageAnswers {
  constructor(private readonly message: MessageViewModel) {}

  private get session() {
    return this.message._session
  }

  private get record(): MessageRecord {
    const { data, oRead, oCaStage } = this.message
    return { ...data, read: oRead, ...(oCaStage && { caStage: oCaStage }) }
  }

  @bind selectParticipants() {
    const { oDetails, data } = this.message
    if (!oDetails) return
    this.choose(getEverybody(data.type, oDetails, this.session.userId))
  }

  private choose(lists: ParticipantsLists) {
    this.session.selectionStore.setupLists(lists)
    void this.message.meetEverybody()
  }

  @bind async reply(): Promise<void> {
    const { oDetails, cIsSelf, isOutgoing } = this.message
    if (!oDetails) return
    const { selectionStore, chatStore } = this.session
    const { sender, receiversLists } = oDetails
    if (cIsSelf) selectionStore.activateSelfMode()
    else if (isOutgoing) this.choose(receiversLists)
    else if (sender) {
      if (chatStore.cActiveChat !== sender.id) await selectionStore.activateContactMode(sender)
      return this.link(new Set([sender.id])) // somebody else may have been chosen meanwhile
    }
    await this.link()
  }

  @bind async replyAll(): Promise<void> {
    const { oDetails, isOutgoing } = this.message
    if (!oDetails?.sender) return
    const { userId } = this.session
    const isBlindCopy = oDetails.receiversLists[ListType.Bcc]?.some(({ id }) => id === userId)
    // The others don't know that the user has got the message.
    if (!isOutgoing && isBlindCopy) return this.reply()
    this.choose(getAnswerLists(oDetails, userId))
    await this.link()
  }

  @bind async forward(): Promise<void> {
    if (!this.message.oDetails) return
    this.session.selectionStore.activateBlankMode()
    const linked = this.link()
    // What is missing is somebody to send it to. On a phone, the keys would cover the chat.
    if (!Environment.isMobileOs) this.session.dashboardSearch.requestPhrase()
    await linked
  }

  private async link(people?: ReadonlySet<string>) {
    this.session.chatStore.linkMessage(this.record, people)
    await this.message.readMessage()
  }
}
