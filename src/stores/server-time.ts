type Owner = { _root: { socketApi: { serverTimeDelta: number } } }

/** The server's time, as far as it is known: other devices compare it, and what the server lets expire goes by it. */
export const getServerTime = ({ _root }: Owner) => Date.now() + _root.socketApi.serverTimeDelta
