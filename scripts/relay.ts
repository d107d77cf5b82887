import { spawn } from 'node:child_process'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { loadEnv } from 'vite'
import { BUILD_CONFIG } from 'src/core/environment/build-config'
import { Advice } from './advice.ts'
import { findProgram, installSystemPackages } from './system-packages.ts'

const HOST = '127.0.0.1'
const START_LIMIT_MS = 5000

export const findRelay = () => findProgram('turnserver')

/** Installs the relay program where this process may, and says what to install where it may not. */
export function provideRelay() {
  if (!findRelay()) installSystemPackages(['coturn'], 'A relay between devices')
}

/** The first port at which the built app looks for a relay. */
export const relayPort = () =>
  Number((loadEnv('production', '.').VITE_STUN_TURN_PORTS || BUILD_CONFIG.STUN_TURN_PORTS).split(',')[0])

async function isFree(port: number) {
  const [tcp, udp] = [createServer(), createSocket('udp4')]
  try {
    await Promise.all([once(tcp.listen(port, HOST), 'listening'), once(udp.bind(port, HOST), 'listening')])
    return true
  } catch {
    return false
  } finally {
    if (tcp.listening) await new Promise(done => tcp.close(done))
    await new Promise<void>(done => udp.close(done))
  }
}

async function isListening(port: number) {
  const socket = connect(port, HOST)
  try {
    await once(socket, 'connect')
    return true
  } catch {
    return false
  } finally {
    socket.destroy()
  }
}

/**
 * Runs a relay for this computer, for devices that find no direct way to each other. Whoever has credentials made from
 * the secret may use it.
 */
export async function startRelay(port: number, secret: string): Promise<{ stop(): Promise<void> }> {
  const program = findRelay()
  if (!program) throw new Advice('coturn is not installed')
  if (!(await isFree(port))) throw new Advice(`port ${port} is in use`)
  const folder = await mkdtemp(join(tmpdir(), 'quorl-relay-'))
  const settings = {
    'listening-ip': HOST,
    'relay-ip': HOST,
    'listening-port': port,
    'min-port': 28_000,
    'max-port': 28_999,
    realm: 'quorl',
    'static-auth-secret': secret,
    userdb: join(folder, 'users'),
    pidfile: join(folder, 'pid'),
    'log-file': 'stdout',
  }
  const flags = ['use-auth-secret', 'allow-loopback-peers', 'fingerprint', 'no-tls', 'no-dtls', 'no-cli']
  const lines = [...Object.entries(settings).map(([name, value]) => `${name}=${value}`), ...flags]
  // Not on the command line, where every user of this computer could read the secret.
  await writeFile(join(folder, 'settings'), lines.join('\n'), { mode: 0o600 })

  const relay = spawn(program, ['-c', join(folder, 'settings')], { stdio: 'ignore' })
  const ended = new Promise<void>(done => relay.once('error', () => done()).once('close', () => done()))
  const kill = () => void relay.kill('SIGKILL')
  process.once('exit', kill)
  const stop = async () => {
    process.off('exit', kill)
    kill()
    await ended
    await rm(folder, { recursive: true, force: true })
  }
  for (const limit = Date.now() + START_LIMIT_MS; Date.now() < limit && relay.exitCode === null; await wait(50)) {
    if (await isListening(port)) return { stop }
  }
  await stop()
  throw new Advice('coturn could not be started')
}
