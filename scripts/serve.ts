import { randomBytes } from 'node:crypto'
import { startServer } from '../server/start.ts'
import { Advice } from './advice.ts'
import { provideNativeModule } from './native-module.ts'
import { relayPort, startRelay } from './relay.ts'

const PORT_PROBLEMS: Record<string, string> = {
  EADDRINUSE: 'is in use',
  EACCES: 'is not open to you',
  ERR_SOCKET_BAD_PORT: 'does not exist',
}

type ServerOptions = Parameters<typeof startServer>[0]

/** Starts the back end with the settings of the environment, says what is where, and stops it with this process. */
export async function serve(options: Pick<ServerOptions, 'specialAccounts' | 'handlers'>) {
  const { PORT = '4510', DATA_DIR = '.data', DEMO_PASSWORD } = process.env
  await provideNativeModule()
  const turnSecret = randomBytes(32).toString('hex')
  const server = await startServer({
    port: Number(PORT),
    dataDir: DATA_DIR,
    demoPassword: DEMO_PASSWORD,
    development: true,
    directoryAccounts: true,
    turnSecret,
    ...options,
  }).catch(error => {
    const problem = PORT_PROBLEMS[error.code]
    if (!problem) throw error
    throw new Advice(`Port ${PORT} ${problem}. Choose another one with the setting PORT.`)
  })
  const relay = await startRelay(relayPort(), turnSecret).catch(error => {
    if (!(error instanceof Advice)) throw error
    return { stop: async () => undefined, missing: error.message }
  })
  // No exit here: whatever else runs in this process ends in its own time.
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void Promise.all([server.close(), relay.stop()]))
  }

  // Browsers give pages on "localhost" the rights of a secure address, like those on 127.0.0.1, and it reads better.
  const url = `http://localhost:${server.port}`
  const width = Math.max(...server.demoAccounts.map(({ username }) => username.length))
  console.log(`
Quorl      ${url}
Mailbox    ${url}/_mail
Relay      ${'missing' in relay ? `none, devices connect directly (${relay.missing})` : `localhost:${relayPort()}`}

Demo accounts
${server.demoAccounts.map(({ username, name, hint }) => `  ${username.padEnd(width)}  ${name} (${hint})`).join('\n')}

${
  server.firstPassword
    ? `Their password: ${server.firstPassword}   (shown only now; DEMO_PASSWORD sets another one)`
    : 'Their password is the one shown at the first start, or your DEMO_PASSWORD.'
}
`)
  return { ...server, url }
}
