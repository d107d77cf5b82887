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
    '1000000000000014,1000000000000022,1000000000000033,1000000000000046,1000000000000051,1000000000000067',
  SETTINGS_FOLDER: env.VITE_SETTINGS_FOLDER || `${origin}/settings/`,
  SOCKET_IO_ENDPOINT: env.VITE_SOCKET_IO_ENDPOINT || origin,
  STUN_TURN_PORTS: env.VITE_STUN_TURN_PORTS || '3478,443',
  TURN_CALLS_HOSTS: env.VITE_TURN_CALLS_HOSTS || hostname,
  TURN_MESSAGES_HOSTS: env.VITE_TURN_MESSAGES_HOSTS || hostname,
  VERSION: env.VITE_VERSION || '1.171.0',
  WEB_URL: env.VITE_WEB_URL || origin,
}

/**
 * The sites with news for users, with the introduction video and the tutorials, with what companies agree to, and with
 * the whiteboard, which is not offered without an address.
 */
export const SITES = {
  news: env.VITE_NEWS_URL || origin,
  tutorials: env.VITE_TUTORIALS_URL || origin,
  agreements: env.VITE_AGREEMENTS_URL || origin,
  whiteboard: env.VITE_WHITEBOARD_URL || '',
}
