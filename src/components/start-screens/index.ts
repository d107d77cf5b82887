/** What takes the app's place when it can't run here: rarely seen, so fetched only then. */
export { BrowserDuplicatedInstance } from './BrowserDuplicatedInstance'
export { BrowserNotSupported } from './BrowserNotSupported'
export { BrowserRefusesStorage } from './BrowserRefusesStorage'
export { ForwardedToMainTab } from './ForwardedToMainTab'
