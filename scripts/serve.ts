import { startServer } from '../server/start.ts'

type ServerOptions = Parameters<typeof startServer>[0]

/** Starts the back end with the settings of the environment, and stops it with this process. */
export async function serve(options: Pick<ServerOptions, 'development' | 'handlers'>) {
  const { PORT = '4510', DATA_DIR = '.data', DEMO_PASSWORD } = process.env
  const server = await startServer({
    port: Number(PORT),
    host: '127.0.0.1',
    dataDir: DATA_DIR,
    demoPassword: DEMO_PASSWORD,
    ...options,
  }).catch(error => {
    if (error.code !== 'EADDRINUSE') throw error
    console.error(`Port ${PORT} is in use. Choose another one: PORT=${Number(PORT) + 1} npm start`)
    process.exit(1)
  })
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.once(signal, () => void server.close().finally(() => process.exit(0)))
  return server
}
