/** What the desktop shell places on the page before the app's scripts run. */
export type DesktopBridge = {
  invoke(channel: string, payload?: unknown): Promise<any>
  on(channel: string, listener: (payload: any) => void): void
  /** The shell's environment values; "PLATFORM" names the platform. */
  variables: Readonly<Record<string, string | undefined>>
  userName: string
}

/** The shell's bridge, or undefined outside the desktop app. */
export function desktopBridge(): DesktopBridge | undefined {
  return (globalThis as { quorlDesktop?: DesktopBridge }).quorlDesktop
}
