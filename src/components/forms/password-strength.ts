let estimator: Promise<Worker> | undefined

function startWorker(): Promise<Worker> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./password-strength-worker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = () => resolve(worker)
    worker.onerror = () => reject(new Error('The password estimator could not be loaded'))
  })
}

/** The estimator compares with millions of words, up to a second for each password: it works beside the interface. */
export function loadPasswordStrengthEstimator(): Promise<Worker> {
  estimator ??= startWorker().catch(error => {
    estimator = undefined
    throw error
  })
  return estimator
}

/** 0 (weakest) to 4 (strongest). The estimator is fetched for the first question. */
export async function getPasswordStrengthScore(password: string): Promise<number> {
  const worker = await loadPasswordStrengthEstimator()
  const { port1, port2 } = new MessageChannel()
  return new Promise(resolve => {
    port1.onmessage = ({ data }: MessageEvent<number>) => {
      port1.close()
      resolve(data)
    }
    worker.postMessage(password, [port2])
  })
}
