import { createContext } from 'react'

/**
 * The element that takes the dialogs of the panel around a component; absent outside panels. Keep the element in state
 * (a callback ref): a dialog that is open from the panel's first render on moves into it then.
 */
export const PanelModalPortalContext = createContext<HTMLElement | null>(null)

/** The element that takes a dialog whose place among others matters; else the last one opened lies on top. */
export const ModalLayerContext = createContext<HTMLElement | null>(null)
