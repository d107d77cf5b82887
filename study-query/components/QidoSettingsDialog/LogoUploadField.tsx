import { observer } from 'mobx-react-lite'
import { type ChangeEvent, useState } from 'react'
import { getBase64FromBlob } from 'src/core/bytes/data-url'
import { type QidoTextKey, t } from '../../texts'
import { QidoIcon } from '../kit/QidoIcon'
import styles from './AppearanceTab.module.css'

/** It is stored as a text, beside everything else that the page remembers. */
export const LOGO_MAX_SIZE = 512 * 1024

const checkLogo = ({ type, size }: Pick<File, 'type' | 'size'>): QidoTextKey | null => {
  if (!type.startsWith('image/')) return 'forms.validation.invalid_file_type'
  return size > LOGO_MAX_SIZE ? 'forms.validation.file_too_large' : null
}

type Props = { label: string; onPick: () => void; onImage: (url: string) => void }

export const LogoUploadField = observer(function LogoUploadField({ label, onPick, onImage }: Props) {
  const [note, setNote] = useState<QidoTextKey | null>(null)

  const pick = async ({ target }: ChangeEvent<HTMLInputElement>) => {
    const [file] = target.files ?? []
    target.value = '' // the same file can be picked again
    if (!file) return
    onPick()
    const problem = checkLogo(file)
    setNote(problem)
    if (problem) return
    try {
      onImage(await getBase64FromBlob(file))
      setNote('flash.logo_updated')
    } catch (error) {
      console.error(error)
      setNote('forms.validation.invalid_file_type')
    }
  }

  return (
    <div>
      <div className={styles.pick}>
        <span>{label}</span>
        <span>
          <QidoIcon name="imageTiny" />
          {t('controls.select_file')}
        </span>
        <input type="file" accept="image/*" name="TitleImage" aria-label={label} onChange={event => void pick(event)} />
      </div>
      {note && (
        <p role="status" className={note === 'flash.logo_updated' ? styles.done : styles.failed}>
          {t(note, { maxSize: '512KB' })}
        </p>
      )}
    </div>
  )
})
