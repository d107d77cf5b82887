/*
 * Answers the texts in SETTING_STATEMENTS from a Map, with the text of the statement itself as the
 * key of its handler. Both runSet and query go through run, which picks the handler and spreads
 * the values into its parameters.
 */
import { SETTING_STATEMENTS } from './public-sql'
import type { SQLConnection, SQLRow, SQLStatement, SQLValue } from './sql-connection'

/** The public database of a browser: empty at each start and gone with the page, it can do without SQLite. */
export function createMemorySettings(name: string): SQLConnection {
  const settings = new Map<SQLValue, SQLValue>()
  const answers: Record<string, (...values: SQLValue[]) => SQLRow[]> = {
    [SETTING_STATEMENTS.write](id, value) {
      settings.set(id, value)
      return []
    },
    [SETTING_STATEMENTS.readOne]: id => (settings.has(id) ? [{ value: settings.get(id) }] : []),
    [SETTING_STATEMENTS.readAll]: () => Array.from(settings, ([id, value]) => ({ id, value })),
  }
  const run = async ({ statement, values = [] }: SQLStatement) => {
    // Asks for an own property, so that a text such as "toString" is refused and not found on the
    // object's prototype.
    if (!Object.hasOwn(answers, statement)) throw new Error(`Database ${name} doesn't know the statement ${statement}`)
    return answers[statement](...values)
  }
  return {
    name,
    runSet: statements => Promise.all(statements.map(run)),
    query: async statement => ({ values: await run(statement) }),
    close: async () => {},
    delete: async () => settings.clear(),
  }
}
