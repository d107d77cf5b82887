/*
 * Shows the app's stored files as a tree that starts from one made-up root folder. Each folder
 * entry draws itself and, once opened, asks for its content and draws an entry of the same kind
 * for each child. The listing function is handed down from the top, so every level uses the same
 * one.
 */
import { useState } from 'react'
import { Environment } from 'src/core/environment/environment'
import { formatFileSize } from 'src/core/media/file-size'
import { AppFiles, type DirContentEntry } from 'src/storage/files-api'
import { classNames } from '../UI/class-names'
import { Icon } from '../UI/Icon/Icon'
import { useTranslation } from '../UI/use-translation'
import styles from './FilesStorageModule.module.css'

/**
 * The name is just a label; the empty path is what gets passed to the listing function for the top
 * level.
 */
const FILES_ROOT_DIRENT: DirContentEntry = { name: `QUORL/${Environment.envType}`, path: '', isDir: true }

/** The folders of the app, each listed when it is opened. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const FilesStorageModule = () => (
  <div className={styles.files}>
    <Dirent dirent={FILES_ROOT_DIRENT} getChildren={AppFiles.getDirContent} />
  </div>
)

type Props = { dirent: DirContentEntry; getChildren: (path: string) => Promise<DirContentEntry[]> }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Dirent({ dirent, getChildren }: Props) {
  const t = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const [children, setChildren] = useState<DirContentEntry[] | null>(null)
  const { name, path, isDir, size } = dirent
  const { value, key } = formatFileSize(size ?? 0)
  const heading = (
    <>
      <Icon name={isDir ? 'browseFiles' : 'file'} size={16} />
      {name}
      {Boolean(size) && <span className={styles.size}>{`${value} ${t.text(key)}`}</span>}
    </>
  )
  // This return has to stay below the hooks, so that files and folders call the same hooks in the
  // same order.
  if (!isDir) return <div className={classNames(styles.dirent, styles.file)}>{heading}</div>

  // Each toggle drops the known children, so a folder opened again is listed afresh. Null means
  // not listed yet, or failed, and draws nothing below the heading; an empty list draws a dash.
  const toggle = () => {
    setOpen(!isOpen)
    setChildren(null)
    if (!isOpen) getChildren(path).then(setChildren, error => console.error('A folder can’t be listed:', error))
  }
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        className={classNames(styles.dirent, isOpen && styles.open)}
        onClick={toggle}
      >
        {heading}
      </button>
      {isOpen && children && (
        <div className={styles.below}>
          {children.map(child => (
            <Dirent key={child.path} dirent={child} getChildren={getChildren} />
          ))}
          {!children.length && '-'}
        </div>
      )}
    </>
  )
}
