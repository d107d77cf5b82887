/** Leads nowhere: its other end is closed. */
let exit: MessagePort | undefined

function openExit() {
  const { port1, port2 } = new MessageChannel()
  port2.close()
  return port1
}

/**
 * Frees it now, for good: left to itself, a browser piles up what nobody uses any more. What `transfer` takes from a buffer
 * would stay in memory as well, and no longer be counted there.
 */
export function freeMemory(buffer: ArrayBufferLike) {
  if (!buffer.byteLength) return
  exit ??= openExit()
  exit.postMessage(null, [buffer as ArrayBuffer])
}
