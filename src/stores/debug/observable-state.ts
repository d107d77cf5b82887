import { isSecret, MASK } from 'src/core/base/debug'

/** In front of the names, in the tree. */
export const OBSERVABLE_SIGN = '🔴'
export const COMPUTED_SIGN = '🟦'

const STORE_COLLECTIONS = ['oCalls', 'oParticipants', 'oTabs', 'oChannels', 'oTransceivers']

const LEFT_OUT = ['destroyed', 'errorQueues']

const isStore = (value: unknown): value is object => Boolean(value && typeof value === 'object' && '_subs' in value)
const isLeftOut = (value: unknown) =>
  typeof value === 'function' ||
  value instanceof Map ||
  value instanceof Set ||
  (globalThis.Node && value instanceof Node)

/** Observed and computed members stand on the class, not on the store itself. */
function listAccessors(store: object): string[] {
  const names = new Set<string>()
  for (let type = Object.getPrototypeOf(store); type && type !== Object.prototype; type = Object.getPrototypeOf(type)) {
    for (const [name, { get }] of Object.entries(Object.getOwnPropertyDescriptors(type))) {
      if (get && /^[oc][A-Z]/.test(name)) names.add(name)
    }
  }
  return [...names].sort((a, b) => Number(a[0] === 'c') - Number(b[0] === 'c'))
}

/** Stores know one another: each has one tree, so that nobody who opens them walks in circles without noticing. */
const known = new WeakMap<object, Record<string, unknown>>()
const getKnownState = (store: object) => known.get(store) ?? getObservableState(store)

function convert(name: string, value: unknown): unknown {
  if (isSecret(name, value)) return MASK
  if (isStore(value)) return getKnownState(value)
  if (!STORE_COLLECTIONS.includes(name) || !value || typeof value !== 'object') return value
  const toState = (item: unknown) => (isStore(item) ? getKnownState(item) : item)
  if (Array.isArray(value)) return value.map(toState)
  const entries = value instanceof Map ? [...value] : Object.entries(value)
  return Object.fromEntries(entries.map(([key, item]) => [key, toState(item)]))
}

/**
 * A store as a plain tree. Its members are read when they are looked at: stores know one another, and some hold more
 * than anybody could look through.
 */
export function getObservableState(store: object): Record<string, unknown> {
  const members = store as Record<string, unknown>
  const tree: Record<string, unknown> = {}
  known.set(store, tree)
  const show = (name: string, sign = '') =>
    Object.defineProperty(tree, sign + name, {
      enumerable: true,
      configurable: true,
      get: () => convert(name, members[name]),
    })
  for (const [name, value] of Object.entries(store)) {
    if (!name.startsWith('_') && !LEFT_OUT.includes(name) && !isLeftOut(value)) show(name)
  }
  for (const name of listAccessors(store)) {
    if (name.startsWith('c')) show(name, COMPUTED_SIGN)
    else if (STORE_COLLECTIONS.includes(name) || !isLeftOut(members[name])) show(name, OBSERVABLE_SIGN)
  }
  return tree
}
