import { observableRef, runInAction } from 'mobx'

/** `forms`: the types in which something was copied, of which one is inserted. Without them: are pictures wanted? */
export type InsertQuestion =
  | { forms: readonly string[]; answer: (form: string | null) => void }
  | { forms: null; answer: (isWanted: boolean) => void }

/** What is asked about things on their way into a message. One at a time: a new question ends the one before. */
export class InsertQuestions {
  @observableRef accessor oQuestion: InsertQuestion | null = null

  askForPreviews = (): Promise<boolean> => this.ask(answer => ({ forms: null, answer }))
  /** Null for none of them. */
  askForForm = (forms: readonly string[]): Promise<string | null> => this.ask(answer => ({ forms, answer }))

  /** As if nobody wanted anything. */
  end() {
    if (this.oQuestion?.forms) this.oQuestion.answer(null)
    else this.oQuestion?.answer(false)
  }

  private ask<T>(make: (answer: (value: T) => void) => InsertQuestion): Promise<T> {
    this.end()
    return new Promise(resolve => {
      const question = make(value => {
        if (this.oQuestion === question) runInAction(() => (this.oQuestion = null))
        resolve(value)
      })
      runInAction(() => (this.oQuestion = question))
    })
  }
}
