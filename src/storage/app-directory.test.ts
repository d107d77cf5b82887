import { expect, it, vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'

const used = new Set<unknown>()
vi.mock('@capacitor/filesystem', async original => {
  const call = (options: { directory: string; toDirectory?: string }) => {
    used.add(options.directory).add(options.toDirectory ?? options.directory)
    return Promise.resolve({ data: '', files: [], size: 3 })
  }
  return { ...(await original<object>()), Filesystem: new Proxy({}, { get: () => call }) }
})
vi.mock('src/core/plugins/file-chunk-client', () => ({ FileChunkClient: { setup: async () => undefined } }))

// A backup in the cloud would have patients' images, also those that are deleted here since.
it('what an iPhone stores of messages lies where no backup takes it', async () => {
  Object.assign(Environment, { isWeb: false, isIosApp: true }) // before the files are there, as in the app
  const { FilesApiCommon } = await import('./files-api-common')
  const { phoneFiles } = await import('./phone-files')
  const phone = phoneFiles('temp')
  await new FilesApiCommon('anna').getAvatarUrl(false, 'weber')
  await phone.writeText('ct.zip', 'abc')
  await phone.segments.count('temp/ct')
  expect([...used]).toEqual(['LIBRARY_NO_CLOUD'])
})
