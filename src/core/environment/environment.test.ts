import { UAParser } from 'ua-parser-js'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { BUILD_CONFIG } from './build-config'
import { type EnvironmentSource, capitalize, readEnvironment } from './environment'

const AGENTS = {
  chrome: 'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/103.0 Safari/537.36',
  oldChrome:
    'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/102.9 Safari/537.36',
  oddChrome: 'Mozilla/5.0 (X11; CrOS x86_64 1) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.1.2.3 Safari/537.36',
  edge: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36 Edg/120.0.2210.91',
  firefox: 'Mozilla/5.0 (X11; Ubuntu; Linux x86_64; rv:123.0) Gecko/20100101 Firefox/123.0',
  oldFirefox: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10.15; rv:122.0) Gecko/20100101 Firefox/122.0',
  safari:
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/15.0 Safari/605.1.15',
  iphone:
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_2 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.2 Mobile/15E148 Safari/604.1',
  ipad: 'Mozilla/5.0 (iPad; CPU OS 17_2 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.2 Mobile/15E148 Safari/604.1',
  yandex:
    'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/118.0.0.0 YaBrowser/24.1.0.0 Safari/537.36',
  samsung:
    'Mozilla/5.0 (Linux; Android 13; SM-S918B) AppleWebKit/537.36 (KHTML, like Gecko) SamsungBrowser/23.0 Chrome/115.0.0.0 Mobile Safari/537.36',
  androidApp:
    'Mozilla/5.0 (Linux; Android 14; SM-S918B; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/120.0.6099.109 Mobile Safari/537.36 Quorl/1.0.0',
  none: '',
}

/** As the app does: only phones are looked up by name. */
function read(agent: keyof typeof AGENTS, source: Partial<EnvironmentSource> = {}) {
  const userAgent = AGENTS[agent]
  const facts = {
    userAgent,
    nativePlatform: 'web',
    config: BUILD_CONFIG,
    hostname: 'app.example',
    isAudioSinkSupported: false,
    ...source,
  }
  return readEnvironment(facts, facts.nativePlatform === 'web' ? undefined : new UAParser(userAgent).getResult())
}

const shell = (platform?: string) => ({ bridge: { userName: 'Dr. Weber', variables: { PLATFORM: platform } } })

describe('facts about the device', () => {
  it.each([
    ['chrome', 'chrome', 'linux', 'Desktop', true, { name: 'Chrome', kind: 1, os: 3, browserName: 1 }],
    ['oldChrome', 'chrome', 'win', 'Desktop', false, { name: 'Chrome', kind: 1, os: 1, browserName: 1 }],
    ['oddChrome', 'chrome', 'unknown', 'Desktop', false, { name: 'Chrome', kind: 1, os: 6, browserName: 1 }],
    ['edge', 'edge', 'win', 'Desktop', true, { name: 'Edge', kind: 1, os: 1, browserName: 4 }],
    ['firefox', 'firefox', 'unknown', 'Desktop', true, { name: 'Firefox', kind: 1, os: 6, browserName: 2 }],
    ['oldFirefox', 'firefox', 'mac', 'Desktop', false, { name: 'Firefox', kind: 1, os: 2, browserName: 2 }],
    ['safari', 'safari', 'mac', 'Desktop', true, { name: 'Safari', kind: 1, os: 2, browserName: 3 }],
    ['iphone', 'safari', 'ios', 'Mobile', true, { name: 'Mobile | Safari', kind: 3, os: 5, browserName: 3 }],
    ['ipad', 'safari', 'ios', 'Tablet', true, { name: 'Tablet | Safari', kind: 2, os: 5, browserName: 3 }],
    ['yandex', 'yandex', 'win', 'Desktop', true, { name: 'Yandex', kind: 1, os: 1, browserName: null }],
    ['samsung', 'unknown', 'android', 'Mobile', false, { name: 'Mobile | Unknown', kind: 3, os: 4, browserName: 6 }],
    ['none', 'unknown', 'unknown', 'Desktop', false, { name: 'Unknown', kind: 1, os: 6, browserName: 6 }],
  ] as const)('in the browser: %s', (agent, browser, os, kind, isSupportedBrowser, serverDeviceData) => {
    expect(read(agent)).toMatchObject({
      platform: 'Web',
      browser,
      os,
      kind,
      isSupportedBrowser,
      serverDeviceData,
      isWeb: true,
      isApp: false,
      isMobileOs: os === 'ios' || os === 'android',
      osUsername: null,
    })
  })

  it('in the phone apps', () => {
    expect(read('androidApp', { nativePlatform: 'android' })).toMatchObject({
      platform: 'Android',
      browser: 'unknown',
      os: 'android',
      isSupportedBrowser: true,
      isWeb: false,
      isAndroidApp: true,
      isMobileApp: true,
      isApp: true,
      isDesktopApp: false,
      serverDeviceData: { name: 'Mobile | Samsung SM-S918B', kind: 3, os: 4, browserName: null },
    })
    expect(read('iphone', { nativePlatform: 'ios' })).toMatchObject({
      platform: 'Ios',
      isIos: true,
      isIosApp: true,
      isMobileApp: true,
      isApp: true,
      isMobileOs: true,
      isWeb: false,
      serverDeviceData: { name: 'Mobile | Apple IPhone', kind: 3, os: 5, browserName: null },
    })
  })

  it.each([
    ['Windows64', 'Windows64', 'win', false, 'Dr. Weber', null],
    ['LinuxAI', 'LinuxAI', 'linux', false, 'Dr. Weber', null],
    ['Mac', 'Mac', 'mac', false, 'Dr. Weber', null],
    [undefined, 'Web', 'unknown', true, 'Dr. WeberUnknown', 6],
  ])('in the desktop shell that names %s', (variable, platform, os, isWeb, name, browserName) => {
    expect(read('chrome', shell(variable))).toMatchObject({
      platform,
      os,
      isWeb,
      browser: 'unknown',
      isDesktopApp: true,
      isApp: true,
      osUsername: 'Dr. Weber',
      serverDeviceData: { name, browserName },
    })
  })

  it('lists of the build configuration are split at commas', () => {
    const config = { ...BUILD_CONFIG, STUN_TURN_PORTS: '3478,443', TURN_CALLS_HOSTS: 'a.example,b.example' }
    expect(read('chrome', { config })).toMatchObject({
      stunTurnPorts: ['3478', '443'],
      turnHostsCalls: ['a.example', 'b.example'],
    })
  })

  it('capitalize', () => {
    expect([capitalize('smart tv'), capitalize(''), capitalize()]).toEqual(['Smart tv', '', ''])
  })
})

describe('device id', () => {
  const start = async (platform?: string) => {
    vi.resetModules()
    if (platform) vi.stubGlobal('quorlDesktop', shell(platform).bridge)
    return (await import('./environment')).Environment
  }
  let stored: string | null
  const load = vi.fn(async () => stored)
  const save = vi.fn(async (haystack: string) => {
    stored = haystack
  })

  beforeEach(() => {
    stored = null
    vi.clearAllMocks()
  })
  afterEach(() => vi.unstubAllGlobals())

  it('of a browser lives as long as the page and touches no storage', async () => {
    const ids = []
    for (let i = 0; i < 2; i++) {
      const environment = await start()
      expect(environment.deviceId).toBe('')
      await environment.setDeviceId(load, save)
      ids.push(environment.deviceId)
    }
    expect(ids[0]).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[\da-f]{4}-[\da-f]{12}$/)
    expect(ids[1]).not.toBe(ids[0])
    expect(load).not.toHaveBeenCalled()
    expect(save).not.toHaveBeenCalled()
  })

  it('of an app survives restarts, until its haystack is damaged', async () => {
    const first = await start('Mac')
    await first.setDeviceId(load, save)
    const second = await start('Mac')
    await second.setDeviceId(load, save)
    expect(second.deviceId).toBe(first.deviceId)
    expect(save).toHaveBeenCalledTimes(1)

    stored = stored!.slice(1)
    const third = await start('Mac')
    await third.setDeviceId(load, save)
    expect(third.deviceId).not.toBe(first.deviceId)
    expect(third.getDeviceIdFromHaystack(stored)).toBe(third.deviceId)
    expect(save).toHaveBeenCalledTimes(2)
  })

  it('that cannot be saved serves one run', async () => {
    const logged = vi.spyOn(console, 'error').mockReturnValue()
    const environment = await start('Mac')
    await environment.setDeviceId(load, () => Promise.reject(new Error('disk full')))
    expect(environment.deviceId).toHaveLength(36)
    expect(logged).toHaveBeenCalledOnce()
    logged.mockRestore()
  })
})
