import { useEffect } from 'react'
import { findLastRows, showMoreRows } from 'src/stores/chat/content-parts'

/** Of long lists and tables more is drawn whenever somebody comes to the end of what there is. */
export function useRowsInSight(content: Element | null | undefined) {
  useEffect(() => {
    if (!content) return
    const observer = new IntersectionObserver(entries => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue
        observer.unobserve(target)
        const next = showMoreRows(target)
        if (next) observer.observe(next)
      }
    })
    for (const row of findLastRows(content)) observer.observe(row)
    return () => observer.disconnect()
  }, [content])
}
