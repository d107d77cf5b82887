/*
 * Runs the shell on the app at APP_URL; without that setting, builds and serves the app first and
 * sets it.
 */
import { serveBuiltApp } from '../server/app.ts'
import { buildApp, DIST } from './build.ts'
import { provideNativeModule } from './native-module.ts'
import { serve } from './serve.ts'

if (process.env.APP_URL) {
  await provideNativeModule()
} else {
  await buildApp()
  process.env.APP_URL = (await serve({ specialAccounts: true, handlers: [await serveBuiltApp(DIST)] })).url
}
await import('../shell/main.ts')
