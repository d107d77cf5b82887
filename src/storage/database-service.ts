import { desktopBridge } from 'src/core/desktop/desktop-bridge'
import { Platform } from 'src/core/device/device-facts'
import { Environment } from 'src/core/environment/environment'
import { fetchPart, onFirstTouch } from 'src/core/loading/program-parts'
import { sha256 } from 'src/core/bytes/sha256'
import { Connections } from './connections'
import { remoteSQLite, type SQLitePlugin } from './engine/plugin'
import { createMemorySettings } from './memory-settings'
import type { PrivateSQL } from './private-sql'
import { PUBLIC_DB_SCHEMA, PublicSQL } from './public-sql'
import type { SQLConnection, UpgradeStep } from './sql-connection'

async function startSQLite(): Promise<SQLitePlugin> {
  const bridge = desktopBridge()
  if (bridge) return remoteSQLite(call => bridge.invoke('SQLite', call))
  if (Environment.isMobileApp) return (await import('./engine/phone')).createPhoneSQLite()
  const { createBrowserSQLite } = await import('./engine/browser')
  return fetchPart(createBrowserSQLite) // its worker fetches files of its own
}

const loadPrivateDatabases = () => import('./private-databases')

/** The one place that opens databases. */
export class DatabaseService {
  private static connections: Promise<Connections> | undefined

  /** Takes the databases from `start`; without it from where this platform has them. */
  static connect(start: () => Promise<SQLitePlugin> = startSQLite): Promise<Connections> {
    const connections = start().then(sqlite => new Connections(sqlite))
    DatabaseService.connections = connections
    connections.catch(() => {
      if (DatabaseService.connections === connections) DatabaseService.connections = undefined // the next call tries again
    })
    return connections
  }

  /**
   * The browser's SQLite is large, and nothing needs it before somebody signs in: it is fetched while the sign-in form
   * is filled in, never while the app starts.
   */
  static async initializeWeb(): Promise<void> {
    onFirstTouch(() => Promise.all([DatabaseService.getConnections(), loadPrivateDatabases()]))
  }

  static async openPublicDb(deviceId: string, platform: Platform): Promise<PublicSQL> {
    const name = `${Environment.envType}-service`
    if (platform === Platform.Web) return new PublicSQL(createMemorySettings(name))
    const passphrase = await sha256(deviceId)
    return new PublicSQL(await DatabaseService.openSecretDatabase(name, passphrase, PUBLIC_DB_SCHEMA))
  }

  /** Of a user without a session. */
  static async deletePrivateDb(userId: string): Promise<void> {
    const connections = await DatabaseService.getConnections()
    for (const name of ['main', 'jobs']) await connections.delete(`${Environment.envType}-${userId}-${name}`)
  }

  static async openPrivateDb(userId: string): Promise<PrivateSQL> {
    const [{ PrivateSQL, PRIVATE_DB_SCHEMA, JOBS_DB_SCHEMA }] = await Promise.all([
      loadPrivateDatabases(),
      import('src/core/places/places').then(({ loadRegions }) => loadRegions()), // contacts are read with the names of their regions
    ])
    const name = `${Environment.envType}-${userId}`
    const schema = PRIVATE_DB_SCHEMA[Environment.isWeb ? 'withoutSearch' : 'withSearch']
    const main = await DatabaseService.openDatabase(`${name}-main`, schema)
    try {
      return new PrivateSQL(userId, main, await DatabaseService.openDatabase(`${name}-jobs`, JOBS_DB_SCHEMA))
    } catch (error) {
      await main.close()
      throw error
    }
  }

  static async openDatabase(database: string, upgrade: UpgradeStep[]): Promise<SQLConnection> {
    return (await DatabaseService.getConnections()).open({ database, upgrade })
  }

  /**
   * Opens a database that holds nothing which cannot be had again. When the device has got another id, the old content
   * is lost for good, and the app must still start: the database is made anew.
   */
  static async openSecretDatabase(
    database: string,
    passphrase: string,
    upgrade: UpgradeStep[],
  ): Promise<SQLConnection> {
    return (await DatabaseService.getConnections()).open({ database, upgrade, passphrase, renewUnreadable: true })
  }

  private static getConnections() {
    return DatabaseService.connections ?? DatabaseService.connect()
  }
}
