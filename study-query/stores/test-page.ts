import { IframeQidoMessageIn, IframeQidoMessageOut } from 'src/core/study-search/messages'
import { vi } from 'vitest'
import type { DicomJson } from '../search/dicom-json-reader'
import type { PacsServer } from './pacs-store'
import { QidoRootStore } from './qido-root-store'

type Message = { type: string; payload?: any }
type Answer = (url: URL, authorization: string | null) => Response | Promise<Response>

export const SERVER: PacsServer = { id: 'a', title: 'A', url: 'https://a.example/dicom', username: '', password: '' }

export const study = (uid: string, patientId = 'p', name = 'Doe'): DicomJson => ({
  '0020000D': { Value: [uid] },
  '00100020': { Value: [patientId] },
  '00100010': { Value: [{ Alphabetic: name }] },
})

/**
 * Makes a new response at each call, as a body can be read only once.
 */
export const json = (body: unknown, headers = {}) => new Response(JSON.stringify(body), { headers })

/** The page's stores between a host and an archive that the test speaks for. */
export function openTestPage(answer: Answer, servers: PacsServer[] = [SERVER]) {
  const heard: Message[] = []
  const host = { postMessage: (message: Message) => heard.push(message) }
  Object.defineProperty(window, 'parent', { value: host, configurable: true })
  // An `answer` that throws rejects the fetch, as a broken network would.
  vi.stubGlobal('fetch', async (url: string, { headers }: { headers: Record<string, string> }) =>
    answer(new URL(url), headers.Authorization ?? null),
  )
  const root = new QidoRootStore()
  // By default a message comes from the parent at the page's own origin; a test may pass another
  // source or origin.
  const tell = (type: IframeQidoMessageIn, payload: object, source: unknown = host, origin = location.origin) =>
    root.iframeComStore.handleMessage({ data: { type, payload }, source, origin } as MessageEvent)
  root.settingsStore.initializePacsServers('u1')
  root.settingsStore.setPacsServers(servers)
  return {
    root,
    heard,
    tell,
    /** What was handed to the viewer. */
    listOpened: () => heard.filter(({ type }) => type === IframeQidoMessageOut.OpenStudy).map(({ payload }) => payload),
    /** Deciphers as a host does: here by turning the letters round. */
    answerCredentials: () => {
      // Emptying the list keeps a request from being answered twice, but drops other messages too:
      // `listOpened` then shows only later ones.
      for (const { type, payload } of heard.splice(0)) {
        if (type !== IframeQidoMessageOut.DecryptCredentials && type !== IframeQidoMessageOut.EncryptCredentials)
          continue
        // Turning twice restores the text ("abc", "cba", "abc"), so one answer serves both
        // directions.
        const turn = (text: string) => Array.from(text).reverse().join('')
        const { requestId, username, password } = payload
        tell(IframeQidoMessageIn.DecryptCredentials, { requestId, username: turn(username), password: turn(password) })
      }
    },
  }
}
