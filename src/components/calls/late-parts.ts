import { fetched } from '../UI/fetched'

// Dialogs of calls come with the first one.

export const CallsListModal = fetched(async () => (await import('./CallsList/CallsListModal')).CallsListModal)
export const CallFeedbackModal = fetched(
  async () => (await import('./CallFeedbackModal/CallFeedbackModal')).CallFeedbackModal,
)
