import type { Frame, Page } from 'playwright-core'

declare global {
  /** Names where the page differs from what it was when this was made: the browser's own part, or all of it. */
  var findTraces: ((isOwnOnly: boolean) => Promise<string[]>) | undefined
  /** Does something that puts a test's own in the place of the browser's; `giveBack` ends that. */
  var borrow: ((change: () => void) => void) | undefined
  var giveBack: (() => void) | undefined
}

/** Runs in the page. Nothing of what the app or the browser has is chosen here: all is compared but what is named below. */
async function watchState() {
  /**
   * What only counts or measures, texts and sounds that were fetched, what a first session brings about, the connection,
   * which begins anew with each back end, and the colours, which the page itself shows.
   */
  const PASSING =
    /\.(_id|counter|serverTimeDelta|texts|rtcWarmUp|soundsStore\.players|socketApi\.(socket|connectedAt|failures)|themeStore\.oColorTheme)$/

  /** What is made here, and what the field for messages, the reader and the writer of documents bring along: once fetched, that stays. */
  const LASTING =
    /^(a global|window)[ .](findTraces|borrow|giveBack|hugerte|tinymce|mce-data-.*|__core-js_shared__|(_pdfjs|pdfjs)\w+|pdfMake|saveAs)$|^saveAs\.|DOMException|^Function\.prototype\.toString$/i

  type Part = { part: unknown; owner: object; key: PropertyKey; descriptor: PropertyDescriptor }

  /** What a test could have put in the place of the browser's own. */
  function readPlatform() {
    const found = new Map<string, Part>()
    const note = (name: string, part: unknown, owner: object, key: PropertyKey, descriptor: PropertyDescriptor) => {
      if (!LASTING.test(name)) found.set(name, { part, owner, key, descriptor })
    }
    const add = (name: string, owner: object | null) => {
      if (!owner) return
      for (const key of Reflect.ownKeys(owner)) {
        const descriptor = Object.getOwnPropertyDescriptor(owner, key)!
        const { value, get, set } = descriptor
        for (const part of [value, get, set]) {
          if (typeof part === 'function')
            note(`${name}.${String(key)}${part === value ? '' : part.name}`, part, owner, key, descriptor)
        }
      }
    }
    add('window', window)
    for (const key of Object.getOwnPropertyNames(window))
      note(`a global ${key}`, true, window, key, Object.getOwnPropertyDescriptor(window, key)!)
    for (const key of Object.getOwnPropertyNames(window)) {
      const value = Object.getOwnPropertyDescriptor(window, key)!.value as unknown
      if (typeof value !== 'function') continue
      add(key, value)
      add(`${key}.prototype`, value.prototype as object)
    }
    for (const [name, one] of Object.entries({ navigator, document, history, screen, performance })) add(name, one)
    add('mediaDevices', navigator.mediaDevices)
    return found
  }

  /** Everything that can be reached from the app's root, each thing by the way that leads there. */
  function readApp() {
    const found = new Map<string, string>()
    const known = new Map<object, string>()
    const visit = (path: string, value: unknown) => {
      if (PASSING.test(path)) return
      if (typeof value === 'function') return void found.set(path, `ƒ ${String(value)}`)
      if (typeof value !== 'object' || value === null) return void found.set(path, `${String(value)}`)
      if (value instanceof Node || value instanceof Window) return void found.set(path, value.constructor.name)
      if (known.has(value)) return void found.set(path, `as ${known.get(value)}`)
      known.set(value, path)
      if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) return void found.set(path, `${value.byteLength}`)
      if (value instanceof Map) {
        found.set(path, value.size ? `Map of ${value.size}` : '{}')
        for (const [key, item] of value) visit(`${path}[${typeof key === 'object' ? '' : String(key)}]`, item)
        return
      }
      if (value instanceof Set) return visit(path, [...value])
      const names = new Set(Object.getOwnPropertyNames(value))
      for (
        let type = Object.getPrototypeOf(value) as object | null;
        type && type !== Object.prototype;
        type = Object.getPrototypeOf(type) as object | null
      ) {
        for (const name of Object.getOwnPropertyNames(type)) if (/^o[A-Z]/.test(name)) names.add(name)
      }
      found.set(path, '{}')
      for (const name of names) visit(`${path}.${name}`, Reflect.get(value, name))
    }
    visit('root', globalThis.root)
    return found
  }

  async function readStored() {
    const folder = await navigator.storage.getDirectory()
    await folder.removeEntry('received', { recursive: true }).catch(() => undefined) // each session makes it anew
    const files: string[] = []
    for await (const name of (folder as unknown as { keys(): AsyncIterable<string> }).keys()) files.push(name)
    const settings = await root!.publicDb.Setting.read.all()
    return new Map<string, string>([
      ['localStorage', JSON.stringify(Object.entries(localStorage))],
      ['sessionStorage', JSON.stringify(Object.entries(sessionStorage))],
      ['cookies', document.cookie],
      ['caches', (await caches.keys()).join()],
      ['databases', (await indexedDB.databases()).map(({ name }) => name).join()],
      ['files', files.join()],
      ['workers', (await navigator.serviceWorker.getRegistrations()).map(({ scope }) => scope).join()],
      ['settings', JSON.stringify(settings.filter(({ id }) => id !== 'PublicCamerasCapabilities'))], // only a start reads those
    ])
  }

  function readPage() {
    const { documentElement: page, title } = document
    const attributes = [...page.attributes].map(({ name, value }) => `${name}=${value}`).join()
    const empty = '<div hidden=""></div>' // web applications have waited there for their window
    const text = document.body.innerHTML.replace(/(id|for|aria-\w+)="[^"]*"/g, '').replace(empty, '')
    return new Map<string, string>([
      ['address', location.href],
      ['title', title],
      ['html', attributes],
      ['body', text],
    ])
  }

  const readTexts = async () => new Map([...readApp(), ...readPage(), ...(await readStored())])

  /** Stores that a first session makes stay: then nothing may be in them. */
  const isEmpty = (value: string) => /^(undefined|null|false|0||\{\}|ƒ .*|as .*)$/s.test(value)
  const findChanged = (before: Map<string, Part>, now: Map<string, Part>) =>
    [...new Set([...before.keys(), ...now.keys()])].filter(name => before.get(name)?.part !== now.get(name)?.part)
  const [platform, texts] = [readPlatform(), await readTexts()]

  const borrowed: (() => void)[] = []
  globalThis.borrow = change => {
    const before = readPlatform()
    change()
    const now = readPlatform()
    for (const name of findChanged(before, now)) {
      const [own, other] = [before.get(name), now.get(name)]
      borrowed.push(() => {
        if (own) Object.defineProperty(own.owner, own.key, own.descriptor)
        else Reflect.deleteProperty(other!.owner, other!.key)
      })
    }
  }
  globalThis.giveBack = () => {
    for (const end of borrowed.splice(0).reverse()) end()
  }

  globalThis.findTraces = async isOwnOnly => {
    const replaced = findChanged(platform, readPlatform())
    if (isOwnOnly) return replaced
    const textsNow = await readTexts()
    const changed = [...new Set([...texts.keys(), ...textsNow.keys()])].filter(name => {
      const [before = 'undefined', now = 'undefined'] = [texts.get(name), textsNow.get(name)]
      const isNew = before === 'undefined'
      return before !== now && !(isNew && (isEmpty(now) || name.endsWith('.length')))
    })
    return [...replaced, ...changed]
  }
}

/** From now on `findTraces` tells what has changed. */
export async function rememberState(page: Page) {
  // What the start still fetches.
  await page.waitForFunction(() => {
    const { settingsStore, inputDevicesStore } = root!
    return settingsStore.oVTranslateVersions.local !== null && !inputDevicesStore.oBusy
  })
  await page.evaluate(watchState)
}

/**
 * Runs a script that puts something in the place of the browser's own, or beside it: until the test ends. The script does so
 * at once, as what the app fetches meanwhile has to stay.
 */
export function borrow(page: Page | Frame, change: string | (() => void)): Promise<void> {
  const script = typeof change === 'string' ? change : `(${String(change)})()`
  return page.evaluate(
    `{ const change = () => { ${script}\n }; globalThis.borrow ? globalThis.borrow(change) : change() }`,
  )
}

/** What a test has put there in any other way: only a new start ends that. */
export const findReplaced = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    globalThis.giveBack!()
    return globalThis.findTraces!(true)
  })

/** What the browser stores for the next one goes, and what the device has learnt of its cameras. */
export const findTraces = (page: Page): Promise<string[]> =>
  page.evaluate(async () => {
    for (const storage of [localStorage, sessionStorage]) storage.clear()
    root!.inputDevicesStore.setCamerasCapabilities({})
    return globalThis.findTraces!(false)
  })
