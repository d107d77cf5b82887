import { useRoot } from '../../contexts'

/** How the app looks now, and what changes it: the settings of the signed-in user, else those of the device. */
export function useAppearance() {
  const { sessionsStore, settingsStore } = useRoot()
  const user = sessionsStore.cActiveSession?.userSettingsStore
  return {
    darkTheme: settingsStore.cDarkTheme,
    colorTheme: settingsStore.cColorTheme,
    textSize: settingsStore.cInterfaceTextSize,
    setDarkTheme: user?.setDarkTheme ?? settingsStore.setPublicDarkTheme,
    setColorTheme: user?.setColorTheme ?? settingsStore.setPublicColorTheme,
    setTextSize: user?.setInterfaceTextSize ?? settingsStore.setPublicInterfaceTextSize,
  }
}
