/** The short text of a counter. */
export const formatBadgeCount = (count: number): string => (count < 100 ? String(count) : '99+')
