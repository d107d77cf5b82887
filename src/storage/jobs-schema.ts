import type { UpgradeStep } from './sql-connection'

/** The upgrade list of a user's jobs database. */
export const JOBS_DB_SCHEMA: UpgradeStep[] = [
  {
    toVersion: 1,
    statements: [
      'PRAGMA auto_vacuum = FULL', // only takes effect before the first table
      `CREATE TABLE IF NOT EXISTS Job (
        id TEXT NOT NULL PRIMARY KEY,
        type TEXT NOT NULL,
        createdAt INTEGER NOT NULL,
        messageId TEXT,
        receiverId TEXT,
        deviceId TEXT,
        deliverTime INTEGER
      )`,
    ],
  },
  { toVersion: 2, statements: ['ALTER TABLE Job ADD COLUMN priority INTEGER'] },
  {
    toVersion: 3,
    statements: ['ALTER TABLE Job ADD COLUMN sentPush INTEGER', 'ALTER TABLE Job ADD COLUMN senderId TEXT'],
  },
  { toVersion: 4, statements: ['ALTER TABLE Job ADD COLUMN contactId TEXT'] },
  { toVersion: 5, statements: ['ALTER TABLE Job ADD COLUMN takenBy TEXT'] },
  { toVersion: 6, statements: ['ALTER TABLE Job ADD COLUMN readIds TEXT'] },
  { toVersion: 7, statements: ['ALTER TABLE Job ADD COLUMN isUrgent INTEGER'] },
  { toVersion: 8, statements: ['ALTER TABLE Job ADD COLUMN ended TEXT'] },
  { toVersion: 9, statements: ['ALTER TABLE Job ADD COLUMN isAnew INTEGER'] },
]
