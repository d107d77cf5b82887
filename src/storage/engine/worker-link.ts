import { callSQLite, remoteSQLite, type SQLiteCall, type SQLitePlugin } from './plugin'

type Request = [id: number, call: SQLiteCall]
type Answer = [id: number, result: unknown, error?: string]

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** The worker's side: runs each call that arrives and posts what came of it. */
export function answerCalls(engine: SQLitePlugin, post: (answer: Answer) => void) {
  return async ([id, call]: Request) => {
    try {
      post([id, await callSQLite(engine, call)])
    } catch (error) {
      post([id, null, messageOf(error)])
    }
  }
}

/** The other side: the engine in the worker as if it were here. */
export function linkWorker(post: (request: Request) => void) {
  const pending = new Map<number, { resolve: (result: any) => void; reject: (error: Error) => void }>()
  let lastId = 0
  let ended: Error | undefined
  return {
    sqlite: remoteSQLite(
      call =>
        new Promise((resolve, reject) => {
          if (ended) throw ended
          const id = ++lastId
          post([id, call])
          pending.set(id, { resolve, reject })
        }),
    ),
    receive([id, result, error]: Answer) {
      const call = pending.get(id)
      pending.delete(id)
      if (error === undefined) call?.resolve(result)
      else call?.reject(new Error(error))
    },
    /** The worker is gone: nobody waits for it any longer. */
    end(error: Error) {
      ended ??= error
      for (const { reject } of pending.values()) reject(ended)
      pending.clear()
    },
  }
}
