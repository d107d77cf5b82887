/*
 * Works out what a call can show and which picture takes the whole room. The computed lists gather
 * the sources of the participants and of the user, and follow the call as it changes. A choice is
 * stored as a user id and a stream type and looked up in those lists, so a picture that ends gives
 * up its place by itself. `setSelectedStream` also remembers each choice, which `autoSelectStream`
 * later tries first.
 */
import { actionBound, computed, observableRef } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import { StreamType } from 'src/core/records/call-enums'
import { bind, log } from 'src/core/base/decorators'
import type { CallSource } from './call-participant-store'
import type { CallStore } from './call-store'

/** The stream that takes the whole room; without a participant one of the user's own. */
export type SelectedStream = { participantId: string | null; streamType: StreamType }

const readChoice = ({ participant, callStreamType }: CallSource): SelectedStream => ({
  participantId: participant?.userId ?? null,
  streamType: callStreamType,
})

const { Main, Sharing } = StreamType

/** What a call has to show, and which of it is shown large. */
export class FullView {
  readonly _id = makeTraceId('FullView')
  lastSelectedStream: SelectedStream | null = null

  @observableRef accessor oSelectedStream: SelectedStream | null = null

  constructor(private readonly call: Pick<CallStore, 'localStreams' | 'oParticipants' | 'oRemoteOwner'>) {}

  /**
   * The user's main stream is listed even when it is inactive, a shared screen only while it is
   * active.
   */
  @computed private get cLocalSources(): readonly CallSource[] {
    const { localStreams } = this.call
    return [Main, Sharing]
      .filter(type => type === Main || localStreams[type].cIsActive)
      .map(type => ({ id: type, callStreamType: type, callStream: localStreams[type] }))
  }

  /**
   * Without a remote owner, `listSources(true)` is empty and everybody comes with `false`.
   */
  private listSources(isOwner: boolean) {
    const { oParticipants, oRemoteOwner } = this.call
    return oParticipants
      .filter(({ userId }) => (userId === oRemoteOwner) === isOwner)
      .flatMap(({ cSources }) => cSources)
  }
  @computed get cAllGridSources(): readonly CallSource[] {
    return [...this.listSources(true), ...this.listSources(false), ...this.cLocalSources]
  }
  /**
   * Own pictures stand right behind the owner's here, but last in the grid.
   */
  @computed get cAllMiniaturesSources(): readonly CallSource[] {
    return [...this.listSources(true), ...this.cLocalSources, ...this.listSources(false)]
  }

  /**
   * Compares by value, since the source objects are built anew when a list is recomputed.
   */
  private find(choice: SelectedStream | null): CallSource | null {
    if (!choice) return null
    const isChosen = (source: CallSource) => {
      const { participantId, streamType } = readChoice(source)
      return participantId === choice.participantId && streamType === choice.streamType
    }
    return this.cAllMiniaturesSources.find(isChosen) ?? null
  }

  @computed get cActiveStream(): CallSource | null {
    return this.find(this.oSelectedStream)
  }

  /**
   * Goes by the picture found, not by the stored choice: if the chosen stream has ended, this
   * selects another one.
   */
  @bind @log() toggleSelectedStream() {
    if (this.cActiveStream) this.setSelectedStream(null)
    else this.autoSelectStream(true)
  }

  /** What was last large, or else a shared screen. */
  @bind @log('fallbackToFirst') autoSelectStream(fallbackToFirst = false) {
    const sharing = this.call.oParticipants.find(({ remoteStreams }) => remoteStreams[Sharing].cIsActive)
    const { cAllMiniaturesSources: sources } = this
    const first = sources.find(({ participant }) => participant) ?? sources[0] // nobody wants to see themselves large
    if (this.find(this.lastSelectedStream)) this.setSelectedStream(this.lastSelectedStream)
    else if (sharing) this.setSelectedStream({ participantId: sharing.userId, streamType: Sharing })
    else this.setSelectedStream(fallbackToFirst && first ? readChoice(first) : null)
  }

  @actionBound @log('value') setSelectedStream(value: SelectedStream | null) {
    this.oSelectedStream = value
    // Closing the large picture keeps the last choice, so that it can return.
    if (value) this.lastSelectedStream = value
  }
}
