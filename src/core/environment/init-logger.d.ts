/** The page's first script times the start; it is absent outside a page. */
declare var INIT_LOGGER:
  | { total: number; logs: { action: string; delta: number }[]; log(action: string): void }
  | undefined
