import type { Page } from 'playwright-core'
import type { ThemePayload } from 'src/core/study-search/messages'

export type HostMessage = { type: string; payload?: any }

declare global {
  /** What the page in the frame has said to its host. */
  var heard: HostMessage[]
}

type Host = { isWeb?: boolean; userId?: string; language?: string; theme?: ThemePayload }

const ADDRESS = '/host-of-the-study-search'

/** In place of the app: a page that holds the study search and answers it, but for a cipher that everybody can read. */
const HOST = `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><style>body{margin:0}iframe{border:0;width:100vw;height:100vh}</style>
<iframe src="/tabrix/index.html" title="search"></iframe>
<script>
  heard = []
  const code = { EncryptCredentialsOut: ['EncryptCredentialsIn', btoa], DecryptCredentialsOut: ['DecryptCredentialsIn', atob] }
  onmessage = ({ data: { type, payload }, source }) => {
    heard.push({ type, payload })
    const send = (type, payload) => source.postMessage({ type, payload }, location.origin)
    const { isWeb, userId, language, theme } = JSON.parse(sessionStorage.host)
    if (type === 'Init') {
      send('UpdateEnvironment', { isWeb })
      send('UpdateUserId', { userId })
      send('UpdateLanguage', { language })
      send('UpdateTheme', theme)
    }
    if (!code[type]) return
    const [answer, write] = code[type]
    const { requestId, username, password } = payload
    const encode = text => write === btoa ? btoa('x' + encodeURIComponent(text)) : decodeURIComponent(atob(text).slice(1))
    send(answer, { requestId, username: encode(username), password: encode(password) })
  }
</script>`

/** Opens the study search in its host; the page was opened by \`app.open\`. */
export async function openSearch(page: Page, host: Host = {}) {
  await page.route(`**${ADDRESS}`, route => route.fulfill({ contentType: 'text/html', body: HOST }))
  const theme = { darkMode: false, color: { hue: 140, saturation: 25 } }
  const facts = { isWeb: true, userId: 'u1', language: 'en', theme, ...host }
  await page.evaluate(facts => sessionStorage.setItem('host', JSON.stringify(facts)), facts)
  await page.goto(ADDRESS)
  return page.frameLocator('iframe')
}
