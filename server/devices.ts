/*
 * Keeps the devices of each account in the SQLite table "devices". Reads go through list, which
 * turns the stored 0 and 1 into booleans, and updates of single devices go through change, which
 * turns them back. A null browserName marks an app, and only browsers are swept when they stay
 * away. seenAt carries the time from which such an absence is measured; registering, a sweep that
 * finds the browser online and a server start renew it.
 */
import type Database from 'better-sqlite3-multiple-ciphers'
import type { DeviceDescriptor } from './tokens'

/** A browser's device lives as long as its page: its id never comes back once it stays away for so long. */
const BROWSER_ABSENCE_MS = 150_000

/**
 * The numbers are stored in the table, so giving a role another number would change what existing
 * rows mean.
 */
export enum DeviceRole {
  ExchangeServer = 1,
  ChosenFavorite = 2,
  AutomaticFavorite = 3,
}
enum NotificationCode {
  AutoDisabled = 1,
  ManualDisabled = 2,
  AutoEnabled = 10,
}

/**
 * A row as SQLite returns it, with 0 or 1 for the three flags.
 */
type Row = {
  accountId: string
  deviceId: string
  name: string
  kind: number
  os: number
  browserName: number | null
  type: DeviceRole | null
  notificationStatus: NotificationCode
  isSyncEnabled: number
  isBlocked: number
  hasPush: number
  lastOnlineCheck: number
  seenAt: number
}
export type Device = Omit<Row, 'isSyncEnabled' | 'isBlocked' | 'hasPush'> & {
  isSyncEnabled: boolean
  isBlocked: boolean
  hasPush: boolean
}
type Changes = Partial<Omit<Device, 'accountId' | 'deviceId'>>

export const isFavorite = ({ type }: Device) =>
  type === DeviceRole.ChosenFavorite || type === DeviceRole.AutomaticFavorite

export class Devices {
  /**
   * The table has to exist by now: prepare compiles the statement at once and throws if there is
   * none.
   */
  constructor(
    private db: Database.Database,
    private now: () => number,
  ) {
    // Nobody could be online while the server was away: absences start anew.
    db.prepare('UPDATE devices SET seenAt = ?').run(now())
  }

  list(accountId: string): Device[] {
    // Ordered by rowid, so that devices keep a steady order between calls.
    const rows = this.db.prepare<[string], Row>('SELECT * FROM devices WHERE accountId = ? ORDER BY rowid')
    return rows.all(accountId).map(row => ({
      ...row,
      isSyncEnabled: !!row.isSyncEnabled,
      isBlocked: !!row.isBlocked,
      hasPush: !!row.hasPush,
    }))
  }

  find(accountId: string, deviceId: string): Device | null {
    return this.list(accountId).find(device => device.deviceId === deviceId) ?? null
  }

  /** Browsers come and go, so only apps take one of the account's places; without a free one nobody can join. */
  hasRoom(accountId: string, maxDevices: number) {
    return this.list(accountId).filter(({ browserName }) => browserName === null).length < maxDevices
  }

  register(accountId: string, { device_id, name, kind, os, browserName }: DeviceDescriptor): Device {
    const known = this.find(accountId, device_id)
    // A known device keeps its stored name, role and flags; what the descriptor says now is not
    // taken over.
    if (known) {
      this.change(accountId, device_id, { seenAt: this.now() })
      return known
    }
    // Also true for a later app if the account has no favourite left, for example after the
    // favourite was removed.
    const isFirstApp = browserName === null && !this.list(accountId).some(isFavorite)
    // No columns are named, so the 13 values must follow the order of the table's columns. The
    // three zeros are the flags.
    this.db
      .prepare('INSERT INTO devices VALUES (?, ?, ?, ?, ?, ?, ?, ?, 0, 0, 0, ?, ?)')
      .run(
        accountId,
        device_id,
        name,
        kind,
        os,
        browserName,
        isFirstApp ? DeviceRole.AutomaticFavorite : null,
        NotificationCode.AutoEnabled,
        this.now(),
        this.now(),
      )
    return this.find(accountId, device_id)!
  }

  change(accountId: string, deviceId: string, changes: Changes) {
    // The keys become part of the SQL text and must be column names, while the values are bound. {
    // seenAt: 5 } gives "SET seenAt = ?"; an empty object would give invalid SQL, which throws.
    const names = Object.keys(changes)
    this.db
      .prepare(`UPDATE devices SET ${names.map(name => `${name} = ?`).join(', ')} WHERE accountId = ? AND deviceId = ?`)
      .run(
        ...Object.values(changes).map(value => (typeof value === 'boolean' ? Number(value) : value)),
        accountId,
        deviceId,
      )
  }

  /** The former favourite becomes a device like any other. */
  choose(accountId: string, deviceId: string) {
    // In one transaction, so that a failure halfway can't leave the account without its favourite.
    // The device must exist, as an update that matches no row passes silently.
    this.db.transaction(() => {
      for (const device of this.list(accountId).filter(isFavorite))
        this.change(accountId, device.deviceId, { type: null })
      this.change(accountId, deviceId, { type: DeviceRole.ChosenFavorite })
    })()
  }

  remove(accountId: string, deviceId: string) {
    this.db.prepare('DELETE FROM devices WHERE accountId = ? AND deviceId = ?').run(accountId, deviceId)
  }

  /** Removes browsers that stayed away, and tells whose they were. */
  sweep(isOnline: (accountId: string, deviceId: string) => boolean): string[] {
    const now = this.now()
    const browsers = this.db
      .prepare<[], Pick<Row, 'accountId' | 'deviceId' | 'seenAt'>>(
        'SELECT accountId, deviceId, seenAt FROM devices WHERE browserName IS NOT NULL',
      )
      .all()
    const left = browsers.filter(({ accountId, deviceId, seenAt }) => {
      // The limit itself still counts as present: after 150000 ms a browser stays, after 150001 ms
      // it goes.
      if (!isOnline(accountId, deviceId)) return now - seenAt > BROWSER_ABSENCE_MS
      this.change(accountId, deviceId, { seenAt: now })
      return false
    })
    for (const { accountId, deviceId } of left) this.remove(accountId, deviceId)
    return [...new Set(left.map(({ accountId }) => accountId))]
  }
}
