/** Of those that a notice is about. */
const MAX_NAMES = 5

/** What can't be shown, by the reason for it: the names of the studies, or of the series. */
export class Failures {
  private readonly names = new Map<string, string[]>()

  add(reason: string, name: string) {
    this.names.set(reason, [...(this.names.get(reason) ?? []), name])
  }

  /** Each reason once: of a hundred series that an archive can't list, there is one thing to say. */
  list = () =>
    Array.from(this.names, ([reason, names]) => {
      const shown = names.slice(0, MAX_NAMES).join(', ')
      return { reason, names: names.length > MAX_NAMES ? `${shown}, … (${names.length})` : shown }
    })
}
