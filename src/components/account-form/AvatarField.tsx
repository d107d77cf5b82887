import { observer } from 'mobx-react-lite'
import { useRef, useState } from 'react'
import { useController, useWatch } from 'react-hook-form'
import { COMPRESSIBLE_IMAGE_TYPES } from 'src/core/media/uploaded-file'
import { ActionButton } from '../UI/ActionButton/ActionButton'
import { Avatar } from '../UI/Avatar/Avatar'
import { ErrorMessage } from '../UI/ErrorMessage/ErrorMessage'
import { PopupActions } from '../UI/PopupActions/PopupActions'
import { useTranslation } from '../UI/use-translation'
import styles from './AccountForm.module.css'
import { useAccountForm } from './account-form'
import { cutSquare } from './cut-square'

const SIZE = 96

/** The picture of the account, cut to its middle. */
export const AvatarField = observer(function AvatarField() {
  const t = useTranslation()
  const { store, form } = useAccountForm()
  const { field } = useController({ control: form.control, name: 'avatar' })
  const [firstName, lastName] = useWatch({ control: form.control, name: ['firstName', 'lastName'] })
  const [error, setError] = useState('')
  const chooser = useRef<HTMLInputElement>(null)

  const take = async (file: File | undefined) => {
    if (!file) return
    const picture = COMPRESSIBLE_IMAGE_TYPES.includes(file.type) ? await cutSquare(file) : ''
    setError(picture ? '' : 'forms.errors.upload_file_error')
    if (picture) field.onChange(picture)
  }
  const choose = () => chooser.current?.click()
  return (
    <div className={styles.photo}>
      <Avatar
        size={SIZE}
        accountType={store.accountType}
        firstName={firstName}
        lastName={lastName}
        imageSrc={field.value}
      />
      <input
        ref={chooser}
        type="file"
        hidden
        accept={COMPRESSIBLE_IMAGE_TYPES.join(',')}
        onChange={({ target }) => {
          const [file] = target.files ?? []
          target.value = ''
          void take(file)
        }}
      />
      <PopupActions className={styles.pencil} openerIcon="edit" openerTooltipText={t('buttons.change_picture')}>
        {() => (
          <>
            <ActionButton icon="file" onClick={choose}>
              {t('buttons.choose_picture')}
            </ActionButton>
            {field.value && (
              <ActionButton icon="trashcan" onClick={() => field.onChange('')}>
                {t('buttons.remove_picture')}
              </ActionButton>
            )}
          </>
        )}
      </PopupActions>
      {error && <ErrorMessage message={error} />}
    </div>
  )
})
