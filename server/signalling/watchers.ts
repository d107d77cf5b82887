/** What one may watch of another user: presence, permission to communicate, the device that receives. */
export type StatusKind = 'user' | 'com' | 'device'
export type Status = boolean | string | null

/** More people than anybody has on a screen or in all contact books. */
const MAX_WATCHED = 50_000

/** Keeps who watches whom, and tells each watcher its first value at once and then only changes. */
export function createWatchers<W>(
  statusOf: (kind: StatusKind, watcher: W, targetId: string) => Status,
  tell: (watcher: W, kind: StatusKind, targetId: string, status: Status) => void,
) {
  const byTarget = new Map<string, Map<W, Map<StatusKind, Status>>>()
  const targetsOf = new Map<W, Set<string>>()

  const dropTarget = (watcher: W, targetId: string) => {
    const watchers = byTarget.get(targetId)
    watchers?.delete(watcher)
    if (!watchers?.size) byTarget.delete(targetId)
  }

  return {
    get size() {
      return [...targetsOf.values()].reduce((sum, targets) => sum + targets.size, 0)
    },
    watch(watcher: W, kind: StatusKind, targetId: string) {
      const targets = targetsOf.get(watcher) ?? new Set<string>()
      if (targets.size >= MAX_WATCHED && !targets.has(targetId)) return
      const watchers = byTarget.get(targetId) ?? new Map<W, Map<StatusKind, Status>>()
      const known = watchers.get(watcher) ?? new Map<StatusKind, Status>()
      byTarget.set(targetId, watchers.set(watcher, known))
      targetsOf.set(watcher, targets.add(targetId))
      const status = statusOf(kind, watcher, targetId)
      known.set(kind, status)
      tell(watcher, kind, targetId, status)
    },
    unwatch(watcher: W, kind: StatusKind, targetId: string) {
      const known = byTarget.get(targetId)?.get(watcher)
      known?.delete(kind)
      if (known?.size) return
      dropTarget(watcher, targetId)
      targetsOf.get(watcher)?.delete(targetId)
    },
    forget(watcher: W) {
      for (const targetId of targetsOf.get(watcher) ?? []) dropTarget(watcher, targetId)
      targetsOf.delete(watcher)
    },
    /** Something about this user changed. */
    refresh(targetId: string) {
      for (const [watcher, known] of byTarget.get(targetId) ?? [])
        for (const [kind, before] of known) {
          const status = statusOf(kind, watcher, targetId)
          if (status === before) continue
          known.set(kind, status)
          tell(watcher, kind, targetId, status)
        }
    },
  }
}
