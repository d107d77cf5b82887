import type { PublicSQL } from 'src/storage/public-sql'

/** The rows of the device's own database. */
export enum PublicSettingKey {
  /** The saved logins. */
  Haystacks = 'Haystacks',
  /** Logins of whose end the server hasn't heard yet. By this name the debug views know that these are secrets. */
  WaitingEnds = 'TokensToEnd',
  GeneralSettings = 'GeneralSettings',
  TermsAndPolicies = 'TermsAndPolicies',
  Translations = 'Translations',
  PublicInterfaceLanguage = 'PublicInterfaceLanguage',
  PublicColorTheme = 'PublicColorTheme',
  PublicDarkTheme = 'PublicDarkTheme',
  PublicInterfaceTextSize = 'PublicInterfaceTextSize',
  PublicCamerasCapabilities = 'PublicCamerasCapabilities',
  PublicLastActiveUser = 'PublicLastActiveUser',
  PublicUpdateInformedVersion = 'PublicUpdateInformedVersion',
}

/** Null when the row is missing or damaged: its next change makes it good again. */
export async function readPublicSetting(publicDb: PublicSQL, key: PublicSettingKey): Promise<unknown> {
  try {
    return await publicDb.Setting.read.single(key)
  } catch (error) {
    if ((error as Error).cause instanceof SyntaxError) return null
    throw error
  }
}
