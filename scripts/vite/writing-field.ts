import type { Plugin } from 'vite'

const TRACE = 'const getTrace = () => {\n      const err = new Error();'

/**
 * The library of the writing field asks the browser where each of its parts is made, for its own developers: the browser
 * then reads the whole program a second time, while somebody who has just signed in waits.
 */
export const quickWritingField = (): Plugin => ({
  name: 'quick-writing-field',
  transform: {
    filter: { id: /hugerte\/themes\/silver\/theme\.js$/ },
    handler(code) {
      if (!code.includes(TRACE)) throw new Error('HugeRTE has changed: does it still ask where its parts are made?')
      return code.replace(TRACE, TRACE.replace('new Error()', '{}'))
    },
  },
})
