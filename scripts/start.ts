/*
 * Builds the app, then serves it with the back end.
 */
import { serveBuiltApp } from '../server/app.ts'
import { buildApp, DIST } from './build.ts'
import { serve } from './serve.ts'

await buildApp()
await serve({ handlers: [await serveBuiltApp(DIST)] })
