import { existsSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/** A plugin of the linter: a folder has the name of a component only if that lies in it. "UI" is no component's name. */
const ownComponent = {
  meta: { type: 'problem', docs: { description: 'Name a folder after the component in it.' }, schema: [] },
  create: ({ filename, report }) => ({
    Program(node) {
      const folder = dirname(filename)
      const name = basename(folder)
      if (/^[A-Z].*[a-z]/.test(name) && !existsSync(join(folder, `${name}.tsx`)))
        report({
          node,
          message: `No ${name}.tsx lies here: a folder of several things is named in small letters, such-as-this.`,
        })
    },
  }),
}

export default { meta: { name: 'folders' }, rules: { 'own-component': ownComponent } }
