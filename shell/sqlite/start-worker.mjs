// A worker doesn't take over how its parent reads TypeScript. For `import`, that would need one more thread.
import { createRequire } from 'node:module'
import { register } from 'tsx/cjs/api'

register()
createRequire(import.meta.url)('./worker.ts')
