import type { Page } from 'playwright-core'

declare global {
  /** Names where the page differs from what it was when this was made: the browser's own part, or all of it. */
  var findTraces: ((isOwnOnly: boolean) => Promise<string[]>) | undefined
}

/** Runs in the page. Nothing of what the app or the browser has is chosen here: all is compared but what is named below. */
async function watchState() {
  /**
   * What only counts or measures, texts and sounds that were fetched, what a first session brings about, and the connection,
   * which begins anew with each back end.
   */
  const PASSING =
    /\.(_id|counter|serverTimeDelta|texts|rtcWarmUp|soundsStore\.players|socketApi\.(socket|connectedAt|failures))$/

  /** What a test could have put in the place of the browser's own. */
  function readPlatform() {
    const found = new Map<string, unknown>()
    const add = (name: string, owner: object | null) => {
      if (!owner) return
      for (const key of Reflect.ownKeys(owner)) {
        const { value, get, set } = Object.getOwnPropertyDescriptor(owner, key)!
        for (const part of [value, get, set]) {
          if (typeof part === 'function' && key !== 'findTraces')
            found.set(`${name}.${String(key)}${part === value ? '' : part.name}`, part)
        }
      }
    }
    add('window', window)
    // The field for messages stays once it was fetched.
    const globals = Object.getOwnPropertyNames(window).filter(
      key => !/^(findTraces|hugerte|tinymce|mce-data-.*)$/i.test(key),
    )
    for (const key of globals) found.set(`a global ${key}`, true)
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
    const files: string[] = []
    for await (const name of (folder as unknown as { keys(): AsyncIterable<string> }).keys()) files.push(name)
    return new Map<string, string>([
      ['localStorage', JSON.stringify(Object.entries(localStorage))],
      ['sessionStorage', JSON.stringify(Object.entries(sessionStorage))],
      ['cookies', document.cookie],
      ['caches', (await caches.keys()).join()],
      ['databases', (await indexedDB.databases()).map(({ name }) => name).join()],
      ['files', files.join()],
      ['workers', (await navigator.serviceWorker.getRegistrations()).map(({ scope }) => scope).join()],
      ['settings', JSON.stringify([...(await root!.publicDb.Setting.read.all())])],
    ])
  }

  function readPage() {
    const { documentElement: page, title } = document
    const attributes = [...page.attributes].map(({ name, value }) => `${name}=${value}`).join()
    const text = document.body.innerHTML.replace(/(id|for|aria-\w+)="[^"]*"/g, '')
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
  const [functions, texts] = [readPlatform(), await readTexts()]

  globalThis.findTraces = async isOwnOnly => {
    const functionsNow = readPlatform()
    const replaced = [...new Set([...functions.keys(), ...functionsNow.keys()])].filter(
      name => functions.get(name) !== functionsNow.get(name),
    )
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

/** What a test has put in the place of the browser's own, or beside it: only a new start ends that. */
export const findReplaced = (page: Page): Promise<string[]> => page.evaluate(() => globalThis.findTraces!(true))

/** What the browser stores for the next one goes. */
export const findTraces = (page: Page): Promise<string[]> =>
  page.evaluate(async () => {
    for (const storage of [localStorage, sessionStorage]) storage.clear()
    const folder = await navigator.storage.getDirectory()
    await folder.removeEntry('received', { recursive: true }).catch(() => undefined) // there may be none
    return globalThis.findTraces!(false)
  })
