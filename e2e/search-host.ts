import type { Page } from 'playwright-core'
import type { Credentials, ThemePayload } from 'src/core/study-search/messages'
import { answerRequests } from './used-pages.ts'

export type HostMessage = { type: string; payload?: any }

declare global {
  /** What the page in the frame has said to its host. */
  var heard: HostMessage[]
}

type Server = Credentials & { id: string; title: string; url: string }
type Host = {
  isWeb?: boolean
  userId?: string
  language?: string
  theme?: ThemePayload
  /** The user's archives, as an earlier search in this tab has left them. */
  servers?: Server[]
}

const ADDRESS = '/host-of-the-study-search'

/** In place of the app: a page that holds the study search and answers it, but for a cipher that everybody can read. */
const HOST = `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><link rel="icon" href="/favicon.svg"><style>body{margin:0}iframe{border:0;width:100vw;height:100vh}</style>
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

/** Opens the study search in its host, on a page of the test's app. */
export async function openSearch(page: Page, { servers = [], ...host }: Host = {}) {
  const icon = '<link rel="icon" href="/favicon.svg">'
  await answerRequests(page, `**${ADDRESS}*`, route =>
    route.fulfill({ contentType: 'text/html', body: route.request().url().endsWith('?') ? icon : HOST }),
  )
  const theme = { darkMode: false, color: { hue: 140, saturation: 25 } }
  const facts = { isWeb: true, userId: 'u1', language: 'en', theme, ...host }
  await page.goto(`${ADDRESS}?`)
  await page.evaluate(
    ({ facts, servers }) => {
      sessionStorage.setItem('host', JSON.stringify(facts))
      sessionStorage.setItem('PacsServers', JSON.stringify({ value: { [facts.userId]: servers } }))
    },
    { facts, servers },
  )
  await page.goto(ADDRESS)
  return page.frameLocator('iframe')
}

/** As the app tells the page when the user changes it. */
export async function changeTheme(page: Page, theme: ThemePayload) {
  await page.evaluate(theme => frames[0].postMessage({ type: 'UpdateTheme', payload: theme }, location.origin), theme)
  const scheme = theme.darkMode ? 'dark' : 'light'
  await page.frames()[1].waitForFunction(scheme => document.documentElement.style.colorScheme === scheme, scheme)
}

/** What the page has told its host in messages of this type. */
export const readHeard = (page: Page, type: string) =>
  page.evaluate(type => heard.filter(message => message.type === type).map(({ payload }) => payload), type)
