/** The field on the page in which a message is written; what draws it stands behind this. */
export type WritingField = {
  /** The element that holds the text. */
  readonly body: HTMLElement
  /** The element of the page in which the body is shown. */
  readonly frame: HTMLElement
  /** All that stands in it, with nothing that belongs to the field itself. */
  getHtml: () => string
  /** The text with its looks, as a page of its own. */
  getPage: () => string
  /** Starts anew: nothing before it can be undone. */
  setHtml: (html: string) => void
  /** At the caret, or where it was last; undone at once. */
  insertHtml: (html: string) => void
  focus: () => void
  getRange: () => Range
  setRange: (range: Range) => void
  select: (element: Element) => void
  /** What the person could do by keys. */
  run: (command: 'copy' | 'delete') => void
  /** Puts an address on what is selected. */
  linkSelection: (url: string, title: string) => void
  /** Undone at once. */
  change: (change: () => void) => void
  /** What nobody has asked for is not undone by itself. */
  amend: (change: () => void) => void
  /** However long it takes, all of it is undone at once. */
  together: <T>(work: () => Promise<T>) => Promise<T>
  /** How often somebody has undone the coming of files or cards. */
  countUndone: () => number
  /** Grows or shrinks to its text. */
  fit: () => void
  /** Its menus go with it when what lies around it is scrolled. */
  follow: () => void
  close: () => void
}
