import type { ComponentType } from 'react'
import { createPartHook, type Waiting } from './part'

/**
 * A component that is fetched when it is first shown; `Meanwhile` stands in for it until then, and alone says so when it
 * can't be fetched. React's own `lazy` would hold it back for 300 ms, and never ask again for one that failed.
 */
export function fetched<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Meanwhile: ComponentType<Props & Waiting> = ({ notice }) => notice,
) {
  const usePart = createPartHook(load)
  return function Fetched(props: Props) {
    const { part: Part, wait, notice } = usePart()
    return Part ? <Part {...props} /> : <Meanwhile {...props} wait={wait} notice={notice} />
  }
}
