import { actionBound, observable } from 'mobx'
import { CallSocketMessage } from 'src/api/socket-messages'
import { makeTraceId } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { CallStore } from './call-store'

/** How a call becomes a part of another one: somebody in both asks, and another member of this one answers. */
export class CallMerge {
  readonly _id = makeTraceId('CallMerge')

  @observable accessor oMergeRequested = false
  @observable accessor oMergeDeclined = false

  constructor(private readonly call: Pick<CallStore, 'send' | 'oParticipants'>) {}

  @bind @log('targetCallId') requestMergeCall(targetCallId: string) {
    this.call.send(CallSocketMessage.RequestMergeOut, { targetCallId })
    this.setState(true, false)
  }

  @bind handleMergeDeclined() {
    this.setState(false, true)
  }

  /** What another member has asked for. */
  @bind @log('targetCallId') confirmMerge(targetCallId: string) {
    this.call.send(CallSocketMessage.ConfirmMergeOut, { targetCallId })
    for (const { oMergeRequestedCall, setMergeRequestedCall } of this.call.oParticipants) {
      if (oMergeRequestedCall?.callId === targetCallId) setMergeRequestedCall(null)
    }
  }

  @actionBound private setState(isRequested: boolean, isDeclined: boolean) {
    this.oMergeRequested = isRequested
    this.oMergeDeclined = isDeclined
  }
}
