type Destroyable = { destroy(): void | Promise<void> }

export type QuickInvite = { firstName: string; lastName: string; email: string; personalNotes: string }

/** Invitations, as the dialogs of the chat panel show them. */
type InviteDialogs = {
  readonly oShowQuickInviteModal: boolean
  readonly oShowInviteConferenceModal: boolean
  readonly oQuickInviteSuccess: { hasPreviousChat: boolean } | null
  openInviteConference(): unknown
  closeInviteConference(): void
  openQuickInvite(): unknown
  closeQuickInvite(): void
  /** False while the dialog stays open. */
  sendQuickInvite(invite: QuickInvite): Promise<boolean>
  closeQuickInviteSuccess(): void
}

/**
 * Stores that are still to come, as the app asks for them. Whoever builds one takes its entry from here, and adds the
 * store itself to `SessionStores`.
 */
export interface ComingStores {
  inviteStore?: Destroyable & InviteDialogs
  urlGeneratorStore?: Destroyable & {
    createVideoConferenceLink(): Promise<unknown>
    createAudioConferenceLink(): Promise<unknown>
  }
}
