import { messageOf } from '../failures/failures'

type Request<Call> = [id: number, call: Call]
type Answer = [id: number, result: unknown, error?: string]

/** The worker's side: runs each call that arrives and posts what came of it. */
export function answerCalls<Call>(run: (call: Call) => Promise<unknown>, post: (answer: Answer) => void) {
  return async ([id, call]: Request<Call>) => {
    try {
      post([id, await run(call)])
    } catch (error) {
      post([id, null, messageOf(error)])
    }
  }
}

/** The other side: hands calls to the worker and waits for their answers. */
export function linkWorker<Call>(post: (request: Request<Call>, given: Transferable[]) => void) {
  const pending = new Map<number, { resolve: (result: any) => void; reject: (error: Error) => void }>()
  let lastId = 0
  let ended: Error | undefined
  return {
    /** What is given away goes over without being copied, and is gone here. */
    call: (call: Call, given: Transferable[] = []) =>
      new Promise<any>((resolve, reject) => {
        if (ended) throw ended
        const id = ++lastId
        post([id, call], given)
        pending.set(id, { resolve, reject })
      }),
    receive([id, result, error]: Answer) {
      const call = pending.get(id)
      pending.delete(id)
      if (error === undefined) call?.resolve(result)
      else call?.reject(new Error(error))
    },
    isBusy: () => pending.size > 0,
    /** The worker is gone: nobody waits for it any longer. */
    end(error: Error) {
      ended ??= error
      for (const { reject } of pending.values()) reject(ended)
      pending.clear()
    },
  }
}
