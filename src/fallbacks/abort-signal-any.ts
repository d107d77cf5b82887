// Supplies AbortSignal.any where it's missing; the first abort passes on its reason and removes
// all listeners.
AbortSignal.any ??= signals => {
  const controller = new AbortController()
  const aborted = signals.find(signal => signal.aborted)
  if (aborted) controller.abort(aborted.reason)
  for (const signal of signals) {
    signal.addEventListener('abort', () => controller.abort(signal.reason), { signal: controller.signal })
  }
  return controller.signal
}
