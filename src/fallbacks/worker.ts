// Workers have a global object of their own: each module of the app starts through an entry that loads this script first.
const NativeWorker = globalThis.Worker

if (NativeWorker) {
  globalThis.Worker = class extends NativeWorker {
    constructor(url: string | URL, options?: WorkerOptions) {
      super(options?.type === 'module' ? String(url).replace('/assets/', '$&older/') : url, options)
    }
  }
}
