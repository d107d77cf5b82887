// A worker doesn't take over how its parent reads TypeScript.
import { register } from 'tsx/esm/api'

register()
await import('./worker.ts')
