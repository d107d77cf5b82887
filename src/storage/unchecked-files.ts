import type { settingTable } from './main/setting'
import type { FileRecord } from './records'

type Place = Pick<FileRecord, 'dir' | 'hash'>

/** The setting that names them. */
const SETTING = 'UncheckedFiles'

const toPath = ({ dir, hash }: Place) => `${dir}/${hash}`

/**
 * Files that are complete, but have not been read back: they may have other contents than their names tell, and whoever has
 * sent them may have seen to it that nobody can check them. They are stored: the app may end before.
 */
export class UncheckedFiles {
  private paths: Promise<Set<string>> | null = null

  constructor(private readonly settings: ReturnType<typeof settingTable>) {}

  private read(): Promise<Set<string>> {
    this.paths ??= this.settings.read.all().then(
      settings => new Set<string>(settings.get(SETTING)),
      error => {
        this.paths = null
        throw error
      },
    )
    return this.paths
  }

  async has(file: Place): Promise<boolean> {
    return (await this.read()).has(toPath(file))
  }

  async list(): Promise<Place[]> {
    return Array.from(await this.read(), path => {
      const [dir, hash] = path.split('/')
      return { dir, hash }
    })
  }

  async set(file: Place, isUnchecked: boolean): Promise<void> {
    const paths = await this.read()
    if (isUnchecked) paths.add(toPath(file))
    else if (!paths.delete(toPath(file))) return
    await this.settings.createUpdate(SETTING, [...paths])
  }

  /** Where people may look at the file; empty as long as there is no such place. */
  async findDir(file: Place): Promise<string> {
    return file.dir && !(await this.has(file)) ? file.dir : ''
  }
}
