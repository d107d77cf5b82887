import { fetchPart } from './program-parts'

type Work = (address: string) => Promise<unknown>

/** Done once for each address; what failed may be tried again. */
function once(run: Work): Work {
  const results = new Map<string, Promise<unknown>>()
  return address => {
    const known = results.get(address)
    if (known) return known
    const result = run(address)
    results.set(address, result)
    result.catch(() => results.delete(address))
    return result
  }
}

const isInPage = (address: string) =>
  [...document.querySelectorAll<HTMLScriptElement | HTMLLinkElement>('script[src], link[href]')].some(
    element => ('src' in element ? element.src : element.href) === address,
  )

const fetchFile = once(async address => {
  if (isInPage(address)) return
  const response = await fetch(address)
  // Networks that want a sign-in first answer everything with a page of their own.
  const isPage = response.headers.get('Content-Type')?.startsWith('text/html')
  if (!response.ok || isPage) throw new Error(`${address} has not arrived: ${response.status}`)
  await response.arrayBuffer()
})

const applyStyles = once(async address => {
  if (isInPage(address)) return
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = address
  try {
    await new Promise((resolve, reject) => {
      link.onload = resolve
      link.onerror = () => reject(new Error(`${address} has not arrived`))
      document.head.append(link)
    })
  } catch (error) {
    link.remove()
    throw error
  }
})

/**
 * Stands around every `import()` of the built app. Some browsers remember an import that failed until the page is
 * loaded anew, so all files of a part must be in the browser's cache before it is imported.
 */
export async function importPart<T>(load: () => Promise<T>, files: readonly string[] = []): Promise<T> {
  const addresses = files.map(file => new URL(import.meta.env.BASE_URL + file, location.href).href)
  await fetchPart(async () => {
    await Promise.all(addresses.map(fetchFile))
    // In their order: later ones may overrule earlier ones.
    await Promise.all(addresses.filter(address => address.endsWith('.css')).map(applyStyles))
  })
  return load()
}
