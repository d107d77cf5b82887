import { computed, observable, runInAction } from 'mobx'
import { useLayoutEffect, useState } from 'react'
import { getShare } from 'src/core/hostile-markup/drawings'

/** What each drawing in sight takes of what a page can bear, in the order in which they came. */
const shares = observable.map<symbol, number>()

const fitting = computed(() => {
  const previews = new Set<symbol>()
  let left = 1
  for (const [preview, share] of shares) {
    if (share > left) continue
    left -= share
    previews.add(preview)
  }
  return previews
})

/** Whether there is room for a preview: together, drawings may take no more than one alone. Others always have it. */
export function useRoom(url: string | null | undefined): boolean {
  const share = getShare(url)
  const [preview] = useState(Symbol)
  useLayoutEffect(() => {
    if (!share) return
    runInAction(() => shares.set(preview, share))
    return () => runInAction(() => void shares.delete(preview))
  }, [preview, share])
  return !share || fitting.get().has(preview)
}
