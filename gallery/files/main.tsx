/*
 * Runs a page that puts chosen files through the real storage and lists what can be read back. It
 * applies a theme, opens the store, reads the files already there and only then renders. After
 * each choice the files are stored and the whole list is read again, so the page shows the state
 * of the storage and not a guess made from the input.
 */
import { type ChangeEvent, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { PRESET_THEMES, THEME_COLORS } from 'src/core/theme/appearance'
import { ATTACHMENT_TYPE_ICONS } from 'src/core/media/file-types'
import { buildAllPalettes } from 'src/core/theme/palettes'
import type { PrivateSQL } from 'src/storage/private-sql'
import { Icon } from 'src/components/UI/Icon/Icon'
import { applyTheme } from 'src/components/UI/theme'
import styles from './files.module.css'
import { listFiles, openStore, type StoredFile, storeFile } from './stored-files'

/** What the storage does with a file that is dropped on it. In the desktop shell it is still there after a restart. */
function Files({ db, stored }: { db: PrivateSQL; stored: StoredFile[] }) {
  // The prop only fills the first render; later lists come from the storage.
  const [files, setFiles] = useState(stored)
  const [state, setState] = useState('')

  // Files are stored one after the other. If the second of three fails, the first stays stored,
  // the third is not tried, and the error text remains until the next choice.
  async function store(dropped: File[]) {
    setState('Storing …')
    try {
      for (const file of dropped) await storeFile(db, file)
      setState('')
    } catch (error) {
      setState((error as Error).message)
    }
    // Runs after a failure too, so files stored before the error still appear.
    setFiles(await listFiles(db))
  }

  function add({ target }: ChangeEvent<HTMLInputElement>) {
    // The file list is copied into an array before the field is cleared, because clearing empties
    // the input's own list.
    void store([...(target.files ?? [])])
    target.value = '' // the same file can come again
  }

  return (
    <main className={styles.sheet}>
      <label htmlFor="chooser">Drop files here</label>
      <input id="chooser" type="file" multiple className={styles.chooser} onChange={add} />
      <output>{state}</output>
      <ul className={styles.files}>
        {files.map(({ id, name, size, type, attachmentType, hash, thumbnail }) => (
          <li key={id}>
            {thumbnail ? (
              <img src={thumbnail} alt={name} />
            ) : (
              <Icon name={ATTACHMENT_TYPE_ICONS[attachmentType]} size={48} />
            )}
            <div>
              <p>{name}</p>
              <p>
                {attachmentType} ({type || 'unknown type'}), {size} bytes
              </p>
              <p className={styles.hash}>{hash}</p>
            </div>
          </li>
        ))}
      </ul>
    </main>
  )
}

applyTheme(buildAllPalettes(false, THEME_COLORS[PRESET_THEMES[0]]), false)
const root = createRoot(document.body.appendChild(document.createElement('div')))
// A failure to open or to read the first list ends in the same place, with its message rendered
// instead of the page.
openStore()
  .then(async db => root.render(<Files db={db} stored={await listFiles(db)} />))
  .catch(error => root.render(error.message))
