/** A user's files are deleted while something is still being written: copying a study takes minutes. */
export class LateWrites {
  private areFilesGone = false

  end() {
    this.areFilesGone = true
  }

  /** The failure of the write, or ''. What ends too late is deleted by `remove`. */
  async watch(write: Promise<string>, remove: () => Promise<unknown>): Promise<string> {
    const failure = await write
    if (!this.areFilesGone) return failure
    await remove()
    return failure || 'The user has left'
  }
}
