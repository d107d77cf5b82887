import { serveBuiltApp } from '../server/app.ts'
import { buildApp, DIST } from './build.ts'
import { serve } from './serve.ts'

await buildApp()
const { url } = await serve({ specialAccounts: true, handlers: [await serveBuiltApp(DIST)] })
process.env.APP_URL = url
await import('../shell/main.ts')
