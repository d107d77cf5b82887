import { actionBound, computed, observable } from 'mobx'
import { bind } from 'src/core/base/decorators'
import type { Credentials } from 'src/core/study-search/messages'
import { notifyError } from '../notices'
import { t } from '../texts'
import type { QidoRootStore } from './qido-root-store'
import { QidoBaseStore } from './qido-base-store'

export type PacsServer = Credentials & { id: string; title: string; url: string }

/** The archives that a user has set up. Logins are kept as the host has enciphered them. */
export class PacsStore extends QidoBaseStore {
  /** A login could not be enciphered. */
  @observable accessor oError = false
  /**
   * By the entry itself: an edited archive is a new one. A failure stays too, since the host would say nothing again, ten
   * seconds for each request.
   */
  private decryptedCache = new WeakMap<PacsServer, Promise<Credentials | null>>()

  constructor(readonly rootStore: Pick<QidoRootStore, 'settingsStore' | 'iframeComStore'>) {
    super()
  }

  @computed get cSelectedPacs(): PacsServer | null {
    const { oActivePacsId, oPacsServers } = this.rootStore.settingsStore
    return (oActivePacsId ? oPacsServers.find(({ id }) => id === oActivePacsId) : oPacsServers[0]) ?? null
  }

  @actionBound setError(isFailed: boolean) {
    this.oError = isFailed
  }

  @bind async addPacsServer(input: Omit<PacsServer, 'id'>): Promise<boolean> {
    const credentials = await this.resolveCredentials(input)
    if (!credentials) return false
    const { oPacsServers, setPacsServers } = this.rootStore.settingsStore
    setPacsServers([...oPacsServers, { ...input, ...credentials, id: crypto.randomUUID() }])
    return true
  }

  @bind async updatePacsServer(input: PacsServer): Promise<boolean> {
    const credentials = await this.resolveCredentials(input)
    if (!credentials) return false
    const { oPacsServers, setPacsServers } = this.rootStore.settingsStore
    setPacsServers(oPacsServers.map(server => (server.id === input.id ? { ...input, ...credentials } : server)))
    return true
  }

  /** Together with the patients who were looked for there. */
  @actionBound removePacsServer(id: string) {
    const { oPacsServers, setPacsServers, oDicomFormFields, setDicomFormFields } = this.rootStore.settingsStore
    setPacsServers(oPacsServers.filter(server => server.id !== id))
    setDicomFormFields(Object.fromEntries(Object.entries(oDicomFormFields).filter(([serverId]) => serverId !== id)))
  }

  @bind getDecryptedCredentials(server: PacsServer): Promise<Credentials | null> {
    if (!server.username || !server.password) return Promise.resolve(null)
    let credentials = this.decryptedCache.get(server)
    if (!credentials) {
      credentials = this.decrypt(server)
      this.decryptedCache.set(server, credentials)
    }
    return credentials
  }

  /** The host introduces itself: it may not have heard what it was asked before. */
  @bind forgetCredentials() {
    this.decryptedCache = new WeakMap()
  }

  private async decrypt({ title, username, password }: PacsServer): Promise<Credentials | null> {
    try {
      return await this.rootStore.iframeComStore.decryptCredentials({ username, password })
    } catch (error) {
      console.error('Failed to decrypt PACS credentials:', error)
      notifyError(t('flash.errors.failed_to_decrypt_credentials'), t('archive.login_lost', { name: title }))
      return null
    }
  }

  /** The pair as it is stored; null when the host can't encipher it. */
  private async resolveCredentials(input: Credentials): Promise<Credentials | null> {
    const [username, password] = [input.username.trim(), input.password.trim()]
    if (!username && !password) return { username, password }
    try {
      return await this.rootStore.iframeComStore.encryptCredentials({ username, password })
    } catch (error) {
      console.error('Failed to encrypt PACS credentials:', error)
      this.setError(true)
      return null
    }
  }
}
