import { useEffect, useState } from 'react'

const ROWS_STEP = 50

/** There may be thousands of rows: more follow when the end of those that are drawn comes into view. */
export function useRowSteps(): [rowsCount: number, setEnd: (end: HTMLElement | null) => void] {
  const [rowsCount, setRowsCount] = useState(ROWS_STEP)
  const [end, setEnd] = useState<HTMLElement | null>(null)
  useEffect(() => {
    if (!end) return
    const observed = new IntersectionObserver(
      entries => entries.at(-1)!.isIntersecting && setRowsCount(rowsCount + ROWS_STEP),
    )
    observed.observe(end)
    return () => observed.disconnect()
  }, [end, rowsCount])
  return [rowsCount, setEnd]
}
