import { serveBuiltApp } from '../server/app.ts'
import { buildApp, DIST } from './build.ts'
import { serve } from './serve.ts'

await buildApp()
await serve({ development: false, handlers: [await serveBuiltApp(DIST)] })
