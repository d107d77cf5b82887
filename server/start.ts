import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Directory, Signalling } from './contract'
import { openDatabase } from './database'
import { createDirectoryAccounts } from './demo-directory'
import { DeviceRole, isFavorite } from './devices'
import { replyJson } from './reply'
import { createRest, type RequestHandler } from './rest'
import { seed } from './seed'
import { Services } from './services'
import { createSignalling } from './signalling'
import { type AnnouncedVersions, Versions } from './versions'

export type ServerOptions = {
  /** 0 takes a free one. */
  port: number
  host?: string
  /** Holds the accounts. */
  dataDir: string
  /** For the demo accounts of a new data folder; without it, one is made. */
  demoPassword?: string
  /** Turns on the mailbox page and the controls, for this computer only. No mail leaves it: its codes are there alone. */
  development: boolean
  /** Adds an account for each thing that can stand in the way of a sign-in. */
  specialAccounts?: boolean
  /** Adds clinics, their staff and patients, for a search that finds somebody. */
  directoryAccounts?: boolean
  versions?: Partial<AnnouncedVersions>
  /** Shared with the relay that helps devices to find each other. */
  turnSecret?: string
  /** Asked in turn for what the back end itself doesn't serve. */
  handlers?: RequestHandler[]
  now?: () => number
}

const SWEEP_MS = 10_000
/** Longer than proxies and other clients keep theirs: they would send a request just as their connection ends. */
const KEEP_ALIVE_MS = 75_000

const createDirectory = (getServices: () => Services, versions: Versions): Directory => ({
  wantsToBeAsked: userId => !!getServices().accounts.find(userId)?.details.asksForConsent,
  isExpected: userId => getServices().accounts.find(userId)?.status === 'invited',
  versions: () => versions.getAnnouncement(),
  activeDevice: (userId, onlineDeviceIds) => {
    const online = getServices()
      .devices.list(userId)
      .filter(({ deviceId }) => onlineDeviceIds.includes(deviceId))
    const server = online.find(({ type }) => type === DeviceRole.ExchangeServer)
    if (server) return `EX_${JSON.stringify({ deviceId: server.deviceId })}`
    const chosen = online.find(({ type }) => type === DeviceRole.ChosenFavorite) ?? online.find(isFavorite)
    return chosen?.deviceId ?? onlineDeviceIds.at(-1) ?? null
  },
})

export async function startServer(options: ServerOptions) {
  const { port, host = '127.0.0.1', dataDir, demoPassword, development, handlers = [], now = Date.now } = options
  const db = openDatabase(dataDir)
  const versions = new Versions(options.versions)
  let chain: RequestHandler[] = []
  const answer: RequestHandler = async (request, response) => {
    for (const handle of chain) if (await handle(request, response)) return true
    replyJson(response, 404, { errors: { message: 'There is nothing here.' } })
    return true
  }
  const server = createServer((request, response) => {
    Promise.resolve(answer(request, response)).catch(error => {
      console.error(`${request.method} ${request.url} failed`, error)
      if (response.headersSent) response.destroy()
      else replyJson(response, 500, { errors: { message: 'flash.errors.something_went_wrong' } })
    })
  })

  server.keepAliveTimeout = KEEP_ALIVE_MS

  const signalling: Signalling = createSignalling(
    server,
    createDirectory(() => services, versions),
    { data: db, turnSecret: options.turnSecret },
  )
  const services = new Services({ db, signalling, now, newsVersion: () => versions.get().news })
  const sweep = () => services.sweep()
  const sweeping = setInterval(sweep, SWEEP_MS)
  sweeping.unref()
  const close = async () => {
    clearInterval(sweeping)
    const closed = signalling.close()
    server.closeAllConnections()
    await closed
    db.close()
  }

  try {
    const demo = await seed(services, options.specialAccounts ?? false, demoPassword)
    if (options.directoryAccounts) db.transaction(createDirectoryAccounts)(services)
    chain = [createRest({ services, versions, development }), ...handlers]
    server.listen(port, host)
    await once(server, 'listening')
    const { port: actualPort } = server.address() as AddressInfo
    return { url: `http://${host}:${actualPort}`, port: actualPort, http: server, sweep, close, ...demo }
  } catch (error) {
    await close()
    throw error
  }
}
