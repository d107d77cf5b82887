import { CHAT_QUESTIONS } from './chat-questions'
import { HOME_QUESTIONS } from './home-questions'
import { JOBS_QUESTIONS } from './jobs-questions'
import type { QuestionRow } from './question'
import { SESSION_QUESTIONS } from './session-questions'
import { VIEWER_QUESTIONS } from './viewer-questions'
import { WEB_APPS_QUESTIONS } from './web-apps-questions'

/**
 * All that a session asks the user, from the bottom to the top: a later question lies above an earlier one. A feature
 * adds a table of its own.
 */
export const QUESTIONS: readonly QuestionRow[] = [
  ...HOME_QUESTIONS,
  ...CHAT_QUESTIONS,
  ...VIEWER_QUESTIONS,
  ...JOBS_QUESTIONS,
  ...WEB_APPS_QUESTIONS,
  ...SESSION_QUESTIONS,
]
