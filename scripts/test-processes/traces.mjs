const isObject = value => (typeof value === 'object' && value !== null) || typeof value === 'function'
const isSame = (a, b) => Object.is(a.value, b.value) && a.get === b.get && a.set === b.set

/** What the test runner keeps there for itself. */
const RUNNERS_OWN =
  /^(globalThis\.(console|Error\.prepareStackTrace|__vitest|Symbol\((vitest:|expect-global|\$\$jest|matchers-object))|process\.env\.VITEST)/

/** Takes back what a test file has changed in objects that outlive it. */
export class Traces {
  #known = new Map()

  /** Notes an object as it is. */
  note(path, object) {
    const own = Object.getOwnPropertyDescriptors(object)
    const known = { path, own, keys: Reflect.ownKeys(own), prototype: Reflect.getPrototypeOf(object) }
    this.#known.set(object, known)
    return known
  }

  /** Notes an object, and all that can be reached from it. */
  follow(root, start) {
    // Some of it comes into being when it is first asked for.
    for (const key of Object.getOwnPropertyNames(start)) {
      try {
        Reflect.get(start, key)
      } catch {
        // for others only
      }
    }
    const queue = [[root, start]]
    for (const [path, object] of queue) {
      if (!isObject(object) || this.#known.has(object) || ArrayBuffer.isView(object)) continue
      const { own, keys, prototype } = this.note(path, object)
      queue.push([`${path}.__proto__`, prototype])
      for (const key of keys) {
        const name = `${path}.${String(key)}`
        if (!RUNNERS_OWN.test(name)) for (const part of ['value', 'get', 'set']) queue.push([name, own[key][part]])
      }
    }
  }

  /** The names of what can't be taken back. */
  remove() {
    const left = []
    for (const [object, { path, own, keys, prototype }] of this.#known) {
      const mend = (key, change) => {
        const name = `${path}.${String(key)}`
        if (!RUNNERS_OWN.test(name) && !change()) left.push(name)
      }
      if (Reflect.getPrototypeOf(object) !== prototype)
        mend('__proto__', () => Reflect.setPrototypeOf(object, prototype))
      for (const key of Reflect.ownKeys(object))
        if (!Object.hasOwn(own, key)) mend(key, () => Reflect.deleteProperty(object, key))
      for (const key of keys) {
        const now = Reflect.getOwnPropertyDescriptor(object, key)
        if (!now || !isSame(now, own[key])) mend(key, () => Reflect.defineProperty(object, key, own[key]))
      }
    }
    return left
  }
}
