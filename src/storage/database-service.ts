import { desktopBridge } from 'src/core/desktop-bridge'
import { Environment, Platform } from 'src/core/environment'
import { loadRegions } from 'src/core/places'
import { Connections } from './connections'
import { type SQLitePlugin, remoteSQLite } from './engine/plugin'
import { JOBS_DB_SCHEMA } from './jobs-schema'
import { PRIVATE_DB_SCHEMA } from './main-schema'
import { PrivateSQL } from './private-sql'
import { PUBLIC_DB_SCHEMA, PublicSQL } from './public-sql'
import type { SQLConnection, UpgradeStep } from './sql-connection'

async function startSQLite(): Promise<SQLitePlugin> {
  const bridge = desktopBridge()
  if (bridge) return remoteSQLite(call => bridge.invoke('SQLite', call))
  if (Environment.isMobileApp) return (await import('./engine/phone')).createPhoneSQLite()
  return (await import('./engine/browser')).createBrowserSQLite()
}

/** Resolves once something is on the screen; a page in the background shows nothing and doesn't wait. */
const firstFrame = () =>
  new Promise(resolve => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, 200)
  })

async function passphraseOf(deviceId: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(deviceId))
  return Array.from(new Uint8Array(digest), byte => byte.toString(16).padStart(2, '0')).join('')
}

/** The one place that opens databases. */
export class DatabaseService {
  private static connections: Promise<Connections> | undefined

  /** Takes the databases from `start`; without it from where this platform has them. */
  static connect(start: () => Promise<SQLitePlugin> = startSQLite): Promise<Connections> {
    DatabaseService.connections = start().then(sqlite => new Connections(sqlite))
    return DatabaseService.connections
  }

  /** The browser loads its SQLite, which is large, beside the start screen. */
  static async initializeWeb(): Promise<void> {
    await firstFrame()
    await DatabaseService.connect()
  }

  static async openPublicDb(deviceId: string, platform: Platform): Promise<PublicSQL> {
    const name = `${Environment.envType}-service`
    return new PublicSQL(
      platform === Platform.Web
        ? await DatabaseService.openDatabase(name, PUBLIC_DB_SCHEMA)
        : await DatabaseService.openSecretDatabase(name, await passphraseOf(deviceId), PUBLIC_DB_SCHEMA),
    )
  }

  static async openPrivateDb(userId: string): Promise<PrivateSQL> {
    await loadRegions() // contacts are read with the names of their regions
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
