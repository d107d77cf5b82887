/*
 * Runs DatabaseService on the native engine in a temporary directory and checks what survives a
 * restart, another device id, an unreadable file, two sessions of one user and an engine that
 * fails to load. The service holds its connections in static state, so each test begins with
 * restart, which ends the engine and connects a new one to the same directory.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it } from 'vitest'
import { Platform } from 'src/core/device/device-facts'
import { Environment } from 'src/core/environment/environment'
import { createNativeEngine } from '../../shell/sqlite'
import { DatabaseService } from './database-service'

let engine: ReturnType<typeof createNativeEngine>
let restart: () => Promise<void>

beforeEach(async () => {
  const directory = mkdtempSync(join(tmpdir(), 'service-'))
  restart = async () => {
    // From the second test on, the cleanup has ended this engine already, so end has to bear a
    // second call.
    await engine?.end()
    engine = createNativeEngine({ directory })
    await DatabaseService.connect(async () => engine)
  }
  await restart()
  return async () => {
    await engine.end()
    rmSync(directory, { recursive: true })
  }
})

const openPublic = () => DatabaseService.openPublicDb('device', Platform.LinuxDEB)

it('keeps the public database of this device and renews that of another', async () => {
  const first = await openPublic()
  expect(first.dbName).toBe(`${Environment.envType}-service`)
  await first.Setting.createUpdate('Haystacks', 'logins')
  await restart()
  expect(await (await openPublic()).Setting.read.single('Haystacks')).toBe('logins')

  // The passphrase is the hash of the device id, so another id cannot read the old file, and it is
  // made anew.
  await restart()
  const renewed = await DatabaseService.openPublicDb('other device', Platform.LinuxDEB)
  expect(await renewed.Setting.read.all()).toEqual([])
  await renewed.Setting.createUpdate('Haystacks', 'new logins')
  expect(await renewed.Setting.read.single('Haystacks')).toBe('new logins')
})

it('never renews a private database, and leaves none half open', async () => {
  const name = `${Environment.envType}-1-jobs`
  // openPrivateDb passes no passphrase, so it cannot read a database that has one.
  const passphrase = 'ab'.repeat(32)
  const upgrade = [{ toVersion: 1, statements: ['CREATE TABLE Note (id TEXT)'] }]
  await engine.open({ database: name, upgrade, passphrase })
  await engine.close({ database: name })
  await expect(DatabaseService.openPrivateDb('1')).rejects.toThrow(`Database ${name} cannot be read`)
  const main = `${Environment.envType}-1-main`
  // The main database was opened before the jobs failed, and has to be closed again.
  await expect(engine.query({ database: main, statement: 'SELECT 1' })).rejects.toThrow('is not open')
  await engine.open({ database: name, upgrade, passphrase })
  expect((await engine.query({ database: name, statement: 'SELECT * FROM Note' })).values).toEqual([])
})

it('opens a user again whose older session still ends', async () => {
  const older = await DatabaseService.openPrivateDb('1')
  await older.Block.createUpdate('2')
  // Both run at once; in either order the newer session must find the block that the older one
  // stored.
  const [newer] = await Promise.all([DatabaseService.openPrivateDb('1'), older.destroy(false)])
  await newer.Block.createUpdate('3')
  expect(await newer.Block.read.all()).toEqual(['2', '3'])
  expect(await newer.jobs.Job.read.all()).toEqual([])
  await newer.destroy(false)
  await expect(newer.Block.read.all()).rejects.toThrow('is closed')
})

it('starts a browser without SQLite, and tries again after it could not be loaded', async () => {
  let attempts = 0
  const load = async () => {
    attempts++
    throw new Error('offline')
  }
  // Not awaited yet: settings in a browser lie in memory and must work meanwhile. connect handles
  // the rejection itself, so it can wait.
  const failing = DatabaseService.connect(load)
  const { Setting } = await DatabaseService.openPublicDb('device', Platform.Web)
  await Setting.createUpdate('Language', 'de')
  expect(await Setting.read.single('Language')).toBe('de')
  await expect(failing).rejects.toThrow('offline')
  await DatabaseService.connect(async () => engine)
  await (await DatabaseService.openPrivateDb('1')).destroy(false)
  expect(attempts).toBe(1)
})
