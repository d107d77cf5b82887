import type { RootStore } from './root-store'

/** The server's time, as far as it is known: other devices compare it. */
export const getServerTime = ({ _root }: { _root: RootStore }) => Date.now() + _root.socketApi.serverTimeDelta
