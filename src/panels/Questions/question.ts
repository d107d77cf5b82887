import type { ReactElement } from 'react'
import type { ConfirmModalProps } from 'src/components/UI/ConfirmModal/ConfirmModal'
import type { Translate } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/base/panel-id'
import type { SessionStore } from 'src/stores/session/session-store'

/** A dialog's texts and answers; the window tells of an answer that fails. */
export type Question = Omit<ConfirmModalProps, 'onCancel' | 'onConfirm'> & {
  onCancel?: () => unknown
  onConfirm?: () => unknown
}

export type QuestionRow = {
  name: string
  /** The panel that it concerns, or of several the first one in sight. Without it, it concerns the whole window. */
  over?: PanelId | readonly PanelId[]
  /** It comes by itself: whoever talks, is called or waits, of all who are signed in here, needs the window. */
  waitsForCalls?: true
  /** What is asked now, if anything: texts and answers, or a dialog of its own. */
  ask(session: SessionStore, t: Translate): Question | ReactElement | false | null | undefined | 0 | ''
}

export const findQuestion = ({ waitsForCalls, ask }: QuestionRow, session: SessionStore, t: Translate) =>
  !(waitsForCalls && session._root.sessionsCallsStore?.cCalls.length) && ask(session, t)
