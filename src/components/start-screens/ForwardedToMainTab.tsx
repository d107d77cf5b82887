/*
 * Shows only a title and a text, with no button, because the user goes on in the other tab.
 */
import { StartMessage } from './StartMessage'
import { textInBrowserLanguage } from './text-in-browser-language'
import { FORWARDED_TO_MAIN_TAB } from './texts'

export const ForwardedToMainTab = () => <StartMessage {...textInBrowserLanguage(FORWARDED_TO_MAIN_TAB)} />
