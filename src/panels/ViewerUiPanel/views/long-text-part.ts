/** Marks the parts of a long text, which a browser lays out only in sight. */
export const LONG_TEXT_PART = 'data-long-text-part'
