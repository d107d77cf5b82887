type Size = { width: number; height: number }

export const ZOOM = { min: 0.1, max: 10, step: 0.1 }

/** The zoom at which the largest page fits; never more than its own size. */
export function getRecommendedZoom(pages: readonly Size[], height: number, width: number): number {
  const highest = Math.max(0, ...pages.map(page => page.height))
  const widest = Math.max(0, ...pages.map(page => page.width))
  const fitted = Math.floor(Math.min(height / highest, width / widest, 1) * 100) / 100
  return Math.min(ZOOM.max, Math.max(ZOOM.min, fitted))
}
