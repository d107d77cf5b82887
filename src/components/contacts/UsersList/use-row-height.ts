import { useLayoutEffect, useState } from 'react'

/** The height that the styles give to a row, which follows the text size; the ref is that of an element that has it. */
export function useRowHeight(initial: number) {
  const [sample, setSample] = useState<HTMLElement | null>(null)
  const [height, setHeight] = useState(initial)
  useLayoutEffect(() => {
    if (!sample) return
    const measure = () => setHeight(sample.offsetHeight || initial)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(sample)
    return () => observer.disconnect()
  }, [sample, initial])
  return [setSample, height] as const
}
