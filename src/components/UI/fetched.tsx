import { type ComponentType, useEffect, useState } from 'react'
import { fetchPart } from 'src/core/program-parts'

/**
 * A component that is fetched when it is first shown; `Meanwhile` stands in for it until then. React's own `lazy` would
 * hold it back for 300 ms, and never ask again for one that failed.
 */
export function fetched<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Meanwhile: ComponentType<Props> = () => null,
) {
  let part: ComponentType<Props> | undefined
  return function Fetched(props: Props) {
    const [Part, setPart] = useState(() => part)
    const [error, setError] = useState<unknown>()
    useEffect(() => {
      if (Part) return
      let isShown = true
      fetchPart(load).then(
        loaded => {
          part = loaded
          if (isShown) setPart(() => loaded)
        },
        reason => isShown && setError(reason),
      )
      return () => {
        isShown = false
      }
    }, [Part])
    if (error) throw error
    return Part ? <Part {...props} /> : <Meanwhile {...props} />
  }
}
