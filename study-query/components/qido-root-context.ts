/*
 * Shares the root store with components, which must be rendered inside its provider.
 */
import { createContext, useContext } from 'react'
import type { QidoRootStore } from '../stores/qido-root-store'

export const QidoRootContext = createContext<QidoRootStore | null>(null)

export const useQidoRoot = () => useContext(QidoRootContext)!
