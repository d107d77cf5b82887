/*
 * Keeps the name and address while the user types, and passes them on only when the address can be
 * completed. Saving, deleting and closing are left to the parent's callbacks.
 */
import { useState } from 'react'
import { completeWebAddress } from 'src/core/addresses/web-address'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { Form } from '../UI/Form/Form'
import { IconButton } from '../UI/IconButton/IconButton'
import { Input } from '../UI/Input/Input'
import { useTranslation } from '../UI/use-translation'
import styles from './Bookmarks.module.css'

type Props = {
  initialName?: string
  initialUrl?: string
  onCancel: () => void
  onSubmit: (name: string, url: string) => void
  /** Only for a bookmark that is there already. */
  onDelete?: () => void
}

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function NavigatorBookmarkForm({ initialName = '', initialUrl = '', onCancel, onSubmit, onDelete }: Props) {
  const t = useTranslation()
  // The initial values count only at mount. To show another bookmark, the form has to be mounted
  // anew.
  const [name, setName] = useState(initialName)
  const [url, setUrl] = useState(initialUrl)
  const [isBad, setBad] = useState(false)
  const submit = () => {
    const address = completeWebAddress(url)
    // Set in both cases, so a good address also clears an earlier error.
    setBad(!address)
    if (!address) return
    setUrl(address)
    // Takes `address` and not `url`, because the state set above changes only with the next
    // render. The name may be empty here; the list then shows the address in its place.
    onSubmit(name.trim(), address)
  }
  return (
    <Form onSubmit={submit}>
      <Input name="bookmarkName" autoFocus label={t('forms.labels.bookmark_name')} value={name} onChange={setName} />
      <Input
        name="bookmarkUrl"
        inputMode="url"
        label={t('forms.labels.bookmark_url')}
        error={isBad ? t('content.descriptions.bad_bookmark_url') : undefined}
        value={url}
        onChange={text => {
          setUrl(text)
          // The error goes at the first change and isn't checked again until the next submit.
          setBad(false)
        }}
      />
      <div className={styles.controls}>
        {onDelete && <IconButton icon="trashcan" box={34} tooltipText={t('buttons.delete')} onClick={onDelete} />}
        <ConfirmControls className={styles.answers} onCancel={onCancel} />
      </div>
    </Form>
  )
}
