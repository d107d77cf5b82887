const MANY = 100

/** The short text of a counter. */
export const formatBadgeCount = (count: number): string => (count < MANY ? String(count) : '99+')

/** For who observes a count to show it: of many, one more or less looks the same. */
export const capBadgeCount = (count: number): number => Math.min(count, MANY)
