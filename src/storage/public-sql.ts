import { BaseSQL } from './base-sql'
import type { SQLRow, UpgradeStep } from './sql-connection'

export const PUBLIC_DB_SCHEMA: UpgradeStep[] = [
  {
    toVersion: 1,
    statements: [
      'PRAGMA auto_vacuum = FULL',
      'CREATE TABLE IF NOT EXISTS Setting (id TEXT NOT NULL PRIMARY KEY, value TEXT)',
    ],
  },
]

export const SETTING_STATEMENTS = {
  write: 'INSERT INTO Setting VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET value = excluded.value',
  readOne: 'SELECT value FROM Setting WHERE id = ?',
  readAll: 'SELECT * FROM Setting',
}

/** The device's own database: what is known before anybody signs in. */
export class PublicSQL extends BaseSQL {
  readonly Setting = {
    createUpdate: async (id: string, value: unknown): Promise<void> => {
      await this.executeStatement('PublicSQL.Setting.createUpdate', {
        statement: SETTING_STATEMENTS.write,
        values: [id, JSON.stringify({ value })],
      })
    },
    read: {
      /** The stored value; null when the key was never written. Fails when the stored text is no valid JSON. */
      single: async (id: string): Promise<any> => {
        const { values } = await this.executeQuery('PublicSQL.Setting.read.single', {
          statement: SETTING_STATEMENTS.readOne,
          values: [id],
        })
        if (!values.length) return null
        return parseSetting(id, values[0].value)
      },
      /** The rows as stored: one that cannot be decoded keeps none of the others back. */
      all: async (): Promise<SQLRow[]> =>
        (await this.executeQuery('Setting.query.all', { statement: SETTING_STATEMENTS.readAll })).values,
    },
  }
}

function parseSetting(id: string, text: string) {
  try {
    return JSON.parse(text).value
  } catch (error) {
    throw new Error(`The stored setting ${id} cannot be read`, { cause: error })
  }
}
