import { Children, type ReactNode } from 'react'

/** Whether a node draws anything: an empty text counts as absent. */
export const hasContent = (node: ReactNode): boolean => Children.toArray(node).some(part => part !== '')
