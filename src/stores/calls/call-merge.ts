import { actionBound, computed, observable } from 'mobx'
import { loseNothing, tellNoConnection } from 'src/api/socket-api'
import { CallSocketMessage } from 'src/api/socket-messages'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { CallStore } from './call-store'

/** How a call becomes a part of another one: somebody in both asks, and another member of this one answers. */
export class CallMerge {
  readonly _id = makeTraceId('CallMerge')

  @observable private accessor oTargetId: string | null = null
  @observable accessor oMergeDeclined = false

  constructor(private readonly call: Pick<CallStore, '_session' | 'send' | 'oParticipants'>) {}

  /** The call that this one is to become a part of, as long as it goes on. */
  @computed get cTarget(): CallStore | null {
    return (this.oTargetId && this.call._session.callManagerStore.oCalls.get(this.oTargetId)) || null
  }

  @computed get oMergeRequested(): boolean {
    return this.cTarget !== null
  }

  @bind @log('targetCallId') requestMergeCall(targetCallId: string) {
    const isSent = this.call.send(CallSocketMessage.RequestMergeOut, { targetCallId }, tellNoConnection)
    if (isSent) this.setState(targetCallId, false)
  }

  /** With each registration: the question may never have reached the server, and nobody would answer it. */
  @bind @log() repeatRequest() {
    if (this.cTarget) this.call.send(CallSocketMessage.RequestMergeOut, { targetCallId: this.cTarget.id }, loseNothing)
  }

  /** Where the other call has ended meanwhile, nobody has declined to join the next one. */
  @bind handleMergeDeclined(toWhomAgrees = false) {
    if (toWhomAgrees) return this.tellDeclined()
    if (!this.oMergeRequested) return
    // Somebody else has asked first: their question is the answer.
    if (this.call.oParticipants.some(({ oMergeRequestedCall }) => oMergeRequestedCall))
      return this.setState(null, false)
    this.setState(null, true)
    this.tellDeclined()
  }

  private tellDeclined() {
    BaseStore.emitWarning({ message: 'flash.warnings.merge_declined', flash: true })
  }

  /** What another member has asked for. */
  @bind @log('targetCallId') confirmMerge(targetCallId: string) {
    if (!this.call.send(CallSocketMessage.ConfirmMergeOut, { targetCallId }, tellNoConnection)) return
    for (const { oMergeRequestedCall, setMergeRequestedCall } of this.call.oParticipants) {
      if (oMergeRequestedCall?.callId === targetCallId) setMergeRequestedCall(null)
    }
  }

  @actionBound private setState(targetId: string | null, isDeclined: boolean) {
    this.oTargetId = targetId
    this.oMergeDeclined = isDeclined
  }
}
