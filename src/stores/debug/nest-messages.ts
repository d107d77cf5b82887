type Message = { method: string }

/** Calls within calls. A log that has lost its beginning may start inside one. */
export function nestMessages<M extends Message>(log: readonly M[]): { entry: M; depth: number }[] {
  let depth = 0
  return log.flatMap(entry => {
    if (entry.method.endsWith('<') && depth > 0) {
      depth--
      return []
    }
    if (entry.method.endsWith('>')) depth++
    return { entry, depth }
  })
}
