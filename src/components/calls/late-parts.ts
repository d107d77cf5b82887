import { fetched } from '../UI/fetched'

// Dialogs of calls come with the first one.

export const CallsListModal = fetched(async () => (await import('./CallsList/CallsListModal')).CallsListModal)
export const MergeQuestion = fetched(async () => (await import('./MergeQuestion/MergeQuestion')).MergeQuestion)
export const CallFeedbackModal = fetched(
  async () => (await import('./CallFeedbackModal/CallFeedbackModal')).CallFeedbackModal,
)
