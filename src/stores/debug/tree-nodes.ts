import { isSecret, MASK } from 'src/core/base/debug'
import { messageOf } from 'src/core/failures/failures'
import { scrub } from './clean-record'

export type TreeNode = { name: string; value: unknown }

/** More are counted, not shown. */
const MAX_NODES = 500

/** What can be opened; things of the page are only named. */
export function isBranch(value: unknown): value is object {
  if (value === null || typeof value !== 'object') return false
  return !(globalThis.Node && value instanceof Node) && value !== globalThis.window
}

function* listEntries(value: object): Iterable<[name: string, value: unknown]> {
  if (value instanceof Map) for (const [key, item] of value) yield [String(key), item]
  else if (value instanceof Set) for (const [i, item] of [...value].entries()) yield [String(i), item]
  else {
    for (const name of Object.keys(value)) {
      try {
        yield [name, (value as Record<string, unknown>)[name]]
      } catch (error) {
        yield [name, `(${messageOf(error)})`] // a part that isn't there yet
      }
    }
  }
}

/** What stands below a node that somebody opens: read then, so that it is as it is now. */
export function listNodes(value: object): TreeNode[] {
  const nodes: TreeNode[] = []
  for (const [name, item] of listEntries(value)) {
    // What MobX keeps for itself leads from everything to everything.
    if (typeof item === 'function' || name.endsWith('_')) continue
    if (nodes.length === MAX_NODES) {
      nodes.push({ name: '…', value: undefined })
      break
    }
    const shown = typeof item === 'string' ? scrub(item) : item
    nodes.push({ name, value: isSecret(name.replace(/^\W+/, ''), item) ? MASK : shown })
  }
  return nodes
}
