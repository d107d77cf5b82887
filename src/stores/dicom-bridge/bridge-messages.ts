import { AccountType } from 'src/core/accounts/account-types'
import { ListType } from 'src/core/records/record-enums'
import { validateUserId } from 'src/core/accounts/user-id'
import type { OutgoingQmail } from '../communication/outbox'
import { describeLists, type SelectionData } from '../communication/selection-data'
import { composeAlone } from '../editor/compose-alone'
import type { SessionStore } from '../session/session-store'
import { DICOM_BRIDGE_ERRORS as ERRORS } from './bridge-errors'
import { isCutOff } from './cut-off-archive'

const address = (ids: readonly string[]): SelectionData => describeLists(new Map([[ListType.To, ids]]), new Map())

/** Sends messages that nobody writes, from the user's own account. */
export class BridgeMessages {
  constructor(
    private readonly session: SessionStore,
    /** Somebody has to know that a file was not sent to a person. */
    private readonly tell: (error: string, fileName: string) => void,
  ) {}

  private async send(qmail: Pick<OutgoingQmail, 'id' | 'content' | 'urlToFileInput' | 'selectionData'>) {
    const isSent = await this.session.communicationStore.sendUnattended({ ...qmail, invitation: false })
    if (!isSent) throw new Error(ERRORS.MESSAGE_CREATION_FAILED)
    return isSent
  }

  /** Fails with the code of what went wrong. A message that has been stored under this id is not made again. */
  async sendFile(id: string, userIds: readonly string[], file: { name: string; blob: Blob }): Promise<void> {
    // The composer would say so on the screen, at each attempt.
    if (!file.blob.size || (await isCutOff(file.blob))) throw new Error(ERRORS.FILE_INSERTION_FAILED)
    const receivers = await this.findReceivers(userIds, file.name)
    const selectionData = address(receivers)
    const isAttached = await composeAlone(this.session, file, (content, urlToFileInput) =>
      this.send({ id, content, urlToFileInput, selectionData }),
    )
    if (!isAttached) throw new Error(ERRORS.FILE_INSERTION_FAILED)
  }

  /** Nobody: a note to oneself. */
  private async findReceivers(userIds: readonly string[], fileName: string): Promise<string[]> {
    const { userId } = this.session
    if (userIds.every(id => id === userId)) return []
    const found = userIds.map(async id => {
      if (id === userId) return [] // the message is kept anyway
      if (!validateUserId(id)) this.tell(ERRORS.INVALID_USER_ID, fileName)
      else if (await this.isSomebody(id)) return [id]
      else this.tell(ERRORS.USER_NOT_FOUND, fileName)
      return []
    })
    const receivers = (await Promise.all(found)).flat()
    if (!receivers.length) throw new Error(ERRORS.NO_PARTICIPANTS)
    return receivers
  }

  /** Fails where the back end can't tell: the file waits until it can. */
  private async isSomebody(id: string): Promise<boolean> {
    const { contactsStore } = this.session
    const { accountType, deleted } = await contactsStore.getShortContact(id)
    if (deleted || accountType !== AccountType.Unknown) return !deleted
    const exists = await contactsStore.isRemoteContactExist(id)
    if (exists === null) throw new Error('NO_CONNECTION')
    return exists
  }

  async sendHtmlMessage(receiverId: string, content: string): Promise<void> {
    const { userId, contactsStore } = this.session
    const isOwn = receiverId === userId
    if (!isOwn && (await contactsStore.getShortContact(receiverId)).deleted) throw new Error(ERRORS.INVALID_USER_ID)
    const selectionData = address(isOwn ? [] : [receiverId])
    await this.send({ id: crypto.randomUUID(), content, urlToFileInput: new Map(), selectionData })
  }
}
