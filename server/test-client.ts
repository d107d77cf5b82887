import { randomUUID } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import { type ServerOptions, startServer } from './start'

// Passwords are hashed as ever, but not made slow to guess: in tests that takes longer than all else in a sign-in.
vi.mock('node:crypto', async importOriginal => {
  const crypto = await importOriginal<typeof import('node:crypto')>()
  const scrypt = (password: string, salt: Buffer, length: number, done: (error: Error | null, key: Buffer) => void) =>
    crypto.scrypt(password, salt, length, { N: 2 }, done)
  return { ...crypto, scrypt }
})

type Answer = { status: number; body: any }
type Sent = { body?: unknown; query?: Record<string, string>; token?: string; rate?: string }

export const PASSWORD = 'Correct-Horse-4711'

export const describeDevice = (changes: object = {}) => ({
  device_id: randomUUID(),
  name: 'Chrome',
  kind: 1,
  os: 3,
  browserName: 1 as number | null,
  ...changes,
})

/** A server with a folder and a clock of its own, and calls as the app sends them. */
export async function startTestServer(options: Partial<ServerOptions> = {}) {
  const dataDir = mkdtempSync(join(tmpdir(), 'quorl-server-'))
  let ahead = 0
  const start = () =>
    startServer({
      port: 0,
      dataDir,
      demoPassword: PASSWORD,
      development: true,
      specialAccounts: true,
      now: () => Date.now() + ahead,
      ...options,
    })
  let server = await start()

  const send = async (method: string, path: string, init: RequestInit = {}): Promise<Answer> => {
    const response = await fetch(server.url + path, { method, ...init })
    const text = await response.text()
    return {
      status: response.status,
      body: text && /json/.test(response.headers.get('content-type')!) ? JSON.parse(text) : text,
    }
  }
  const call = (request: string, { body, query, token, rate }: Sent = {}) => {
    const [method, path] = request.split(' ')
    return send(method, `/api/${path}?${new URLSearchParams({ locale: 'en', ...query })}`, {
      headers: {
        'Content-Type': 'application/json',
        ...(token && { 'Authentication-Token': token }),
        ...(rate && { 'Anon-Rl-Token': rate }),
      },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
  }
  const control = async (request: string, body?: object) => {
    const [method, path] = request.split(' ')
    return (await send(method, `/_control/${path}`, { body: body && JSON.stringify(body) })).body
  }

  return {
    get url() {
      return server.url
    },
    idOf: (username: string) => server.demoAccounts.find(account => account.username === username)!.id,
    send,
    call,
    control,
    wait: (ms: number) => {
      ahead += ms
    },
    newestCode: async () => (await control('GET mails'))[0].code as string,

    async solveCaptcha(): Promise<string> {
      const { data } = (await call('POST anon_rl/create_captcha')).body
      const { answer } = await control('GET captcha')
      return (await call('POST anon_rl/confirm_captcha', { body: { id: data.id, captcha_answer: answer } })).body.data
        .token
    },
    async logIn(username: string, changes: { password?: string; device?: object; rate?: string } = {}) {
      const { password = PASSWORD, device = describeDevice(), rate = await this.solveCaptcha() } = changes
      return call('POST login', { rate, body: { username, password, locale: 'en', device } })
    },
    async getToken(username: string, device?: object): Promise<string> {
      return (await this.logIn(username, { device })).body.data.token
    },

    sweep: () => server.sweep(),
    /** All that the server has stored, as it lies on the disk. */
    readDisk: () =>
      readdirSync(dataDir)
        .map(name => readFileSync(join(dataDir, name), 'latin1'))
        .join(),
    async restart() {
      await server.close()
      server = await start()
    },
    async stop() {
      await server.close()
      rmSync(dataDir, { recursive: true, force: true })
    },
  }
}

export type TestServer = Awaited<ReturnType<typeof startTestServer>>
