/** Runs once the calls have stopped for a while, with the last argument. */
export function debounce<T extends unknown[]>(callback: (...args: T) => void, delay = 100) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const call = (...args: T) => {
    clearTimeout(timer)
    timer = setTimeout(callback, delay, ...args)
  }
  return Object.assign(call, { cancel: () => clearTimeout(timer) })
}
