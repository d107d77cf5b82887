/*
 * Types the shell's handlers by channel: array buffers directly in a payload, or given as the
 * answer, become byte arrays, and an answer may be promised.
 */
import type { ShellAnswer, ShellChannel, ShellPayload } from 'src/core/desktop/desktop-channels'

/** Array buffers of the page are byte arrays here. */
type Bytes<T> = T extends ArrayBuffer ? Uint8Array : T
type Received<P> = P extends object ? { [K in keyof P]: Bytes<P[K]> } : P

export type Handler<C extends ShellChannel> = (
  payload: Received<ShellPayload<C>>,
) => Bytes<ShellAnswer<C>> | Promise<Bytes<ShellAnswer<C>>>

export type Handlers<C extends ShellChannel = ShellChannel> = { [K in C]: Handler<K> }
