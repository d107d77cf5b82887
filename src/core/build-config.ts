/** Texts fixed when the app is built, from `VITE_…` variables; without them everything is found on the page's own origin. */
export type BuildConfig = Readonly<{
  API: string
  ENV: string
  SERVICE_CONTACTS: string
  SETTINGS_FOLDER: string
  SOCKET_IO_ENDPOINT: string
  STUN_TURN_PORTS: string
  TURN_CALLS_HOSTS: string
  TURN_MESSAGES_HOSTS: string
  VERSION: string
  WEB_URL: string
}>

// Neither exists where the back end and the tests load this file.
const env: Record<string, string | undefined> = import.meta.env ?? {}
const { origin, hostname } = globalThis.location ?? { origin: 'http://localhost', hostname: 'localhost' }

export const BUILD_CONFIG: BuildConfig = {
  API: env.VITE_API || `${origin}/api/`,
  ENV: env.VITE_ENV || 'prod',
  SERVICE_CONTACTS:
    env.VITE_SERVICE_CONTACTS ||
    '1000000000000001,1000000000000002,1000000000000003,1000000000000004,1000000000000005,1000000000000006',
  SETTINGS_FOLDER: env.VITE_SETTINGS_FOLDER || `${origin}/settings/`,
  SOCKET_IO_ENDPOINT: env.VITE_SOCKET_IO_ENDPOINT || origin,
  STUN_TURN_PORTS: env.VITE_STUN_TURN_PORTS || '3478,443',
  TURN_CALLS_HOSTS: env.VITE_TURN_CALLS_HOSTS || hostname,
  TURN_MESSAGES_HOSTS: env.VITE_TURN_MESSAGES_HOSTS || hostname,
  VERSION: env.VITE_VERSION || '1.171.0',
  WEB_URL: env.VITE_WEB_URL || origin,
}
