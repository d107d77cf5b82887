import { observableRef, runInAction } from 'mobx'

/** `forms`: the types in which something was copied, of which one is inserted. Without them: are pictures wanted? */
export type InsertQuestion =
  | { forms: readonly string[]; answer: (form: string | null) => void }
  | { forms: null; answer: (isWanted: boolean) => void }

/** Something that is nowhere yet: is it tried again? Otherwise it is lost. */
type UnsavedQuestion = { name: string; answer: (isWanted: boolean) => void }

/** What is asked about things on their way into a message. One at a time: a new question ends the one before. */
export class InsertQuestions {
  @observableRef accessor oQuestion: InsertQuestion | null = null

  /** None of them ends another one. */
  @observableRef accessor oUnsaved: readonly UnsavedQuestion[] = []

  askForPreviews = (): Promise<boolean> => this.ask(answer => ({ forms: null, answer }))
  /** Null for none of them. */
  askForForm = (forms: readonly string[]): Promise<string | null> => this.ask(answer => ({ forms, answer }))

  askToRepeat = (name: string): Promise<boolean> =>
    new Promise(resolve => {
      const question = {
        name,
        answer: (isWanted: boolean) => {
          runInAction(() => (this.oUnsaved = this.oUnsaved.filter(other => other !== question)))
          resolve(isWanted)
        },
      }
      runInAction(() => (this.oUnsaved = [...this.oUnsaved, question]))
    })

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
