/*
 * Shows a portrait with a menu to photograph, choose or remove it, and gives the form the result
 * as a data address. Two states steer the dialogs: `devices` alone opens the camera, and `picture`
 * opens the cutting step, whether it came from a file or from the camera. Cutting ends in
 * `finish`, cancelling in `end`, and both clear the two states. The form's value changes just when
 * a cut succeeds or the picture is removed.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { composeMessage } from 'src/core/language/message-text'
import { AttachmentType } from 'src/core/media/file-types'
import { getNaturalSizeFromImageFile } from 'src/storage/media/pictures'
import { LocalInputDevicesStore } from 'src/stores/media/local-input-devices-store'
import { LocalInputDevicesContext, useRoot } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { Avatar, type AvatarProps } from '../../UI/Avatar/Avatar'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { ErrorMessage } from '../../UI/ErrorMessage/ErrorMessage'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { useTranslation } from '../../UI/use-translation'
import { CropModule, MediaModal } from '../late-parts'
import styles from './AvatarInput.module.css'

/**
 * The file input accepts any image, so this list is what turns away other kinds, such as a GIF.
 */
const AVATAR_IMAGE_TYPES = ['image/jpeg', 'image/jpg', 'image/png']
const UNUSABLE = 'forms.errors.upload_file_error'

type Props = Pick<AvatarProps, 'firstName' | 'lastName' | 'accountType' | 'gender' | 'className'> & {
  name: string
  size?: number
  /** A data address, or empty. */
  value: string
  /** The form's own complaint. */
  error?: string
  onChange: (value: string) => void
  onBlur?: () => void
}

/** The address of the picture being cut; it goes with the last look at it. */
function usePicture() {
  const [picture, setPicture] = useState<string | null>(null)
  // Runs when the address is replaced, cleared or the component goes away. An object address keeps
  // its blob in memory until it is revoked, and the picture can't be loaded from it afterwards.
  useEffect(() => (picture ? () => URL.revokeObjectURL(picture) : undefined), [picture])
  return [picture, (blob: Blob | null) => setPicture(blob && URL.createObjectURL(blob))] as const
}

/** A portrait: photographed or chosen, then cut. */
export const AvatarInput = observer(function AvatarInput(props: Props) {
  const { name, size = 96, value, error, onChange, onBlur, className } = props
  const { firstName, lastName, accountType, gender } = props
  const t = useTranslation()
  const root = useRoot()
  const { minAvatarResolution: min } = root.settingsStore.oGeneralSettings
  const chooser = useRef<HTMLInputElement>(null)
  // Made anew each time the camera is opened, so device choices made there are kept apart in a
  // store of their own. It stays set during cutting, when `picture` hides the camera dialog.
  const [devices, setDevices] = useState<LocalInputDevicesStore | null>(null)
  const [picture, setPicture] = usePicture()
  const [isLarge, setIsLarge] = useState(false)
  // Shown in preference to the form's `error`, and cleared by the next file that passes or the
  // next good cut.
  const [problem, setProblem] = useState('')

  const end = () => {
    setDevices(null)
    setPicture(null)
    // The form learns that the visit is over, after a cancel as well as after a cut.
    onBlur?.()
  }
  // Checks a chosen file before it may be cut. Each refusal returns before setPicture, so the
  // cutting dialog doesn't open and the current portrait stays.
  const take = async (file: File | undefined) => {
    if (!file) return
    // A wrong type and a file that can't be read both end as null, and so in the same message.
    const size = AVATAR_IMAGE_TYPES.includes(file.type)
      ? await getNaturalSizeFromImageFile(file).catch(() => null)
      : null
    if (!size) return setProblem(UNUSABLE)
    // Compares areas, not sides: were `min` 200, the limit would be 40000 pixels, so 400 x 100
    // passes and 199 x 200, with 39800, doesn't.
    if (size.naturalWidth * size.naturalHeight < min * min) {
      return setProblem(composeMessage('forms.errors.upload_image_size_error', { min: String(min), max: String(min) }))
    }
    setProblem('')
    setPicture(file)
  }
  const finish = (cropped: string) => {
    // What can't be drawn takes the old picture from nobody.
    if (cropped) onChange(cropped)
    // `end` leaves the message alone, so a failed cut still shows it after the dialog has closed.
    setProblem(cropped ? '' : UNUSABLE)
    end()
  }
  return (
    <div className={className}>
      <div className={styles.portrait} style={{ width: size }}>
        <Avatar
          {...{ firstName, lastName, accountType, gender }}
          size={size}
          imageSrc={value}
          label={t('buttons.view')}
          onClick={value ? () => setIsLarge(true) : undefined}
        />
        <input
          ref={chooser}
          type="file"
          name={name}
          hidden
          accept="image/*"
          onChange={({ target }) => {
            const [file] = target.files ?? []
            // The file has to be taken out first, because emptying the value empties `files` too.
            // With the old value kept, the browser would fire no change for the same file.
            target.value = '' // the same file can come again
            void take(file)
          }}
        />
        <PopupActions className={styles.pencil} openerIcon="edit" openerTooltipText={t('buttons.change_picture')}>
          {() => (
            <>
              <ActionButton icon="recordImage" onClick={() => setDevices(new LocalInputDevicesStore(root))}>
                {t('buttons.take_photo')}
              </ActionButton>
              <ActionButton icon="upload" onClick={() => chooser.current?.click()}>
                {t('buttons.choose_picture')}
              </ActionButton>
              <ActionButton icon="trashcan" disabled={!value} onClick={() => onChange('')}>
                {t('buttons.remove_picture')}
              </ActionButton>
            </>
          )}
        </PopupActions>
      </div>
      {(problem || error) && <ErrorMessage message={problem || error!} />}
      {devices && !picture && (
        <LocalInputDevicesContext value={devices}>
          <MediaModal mediaType={AttachmentType.Image} squareImage onSubmit={setPicture} onClose={end} />
        </LocalInputDevicesContext>
      )}
      {picture && <CropModule baseImage={picture} onCancel={end} onCrop={finish} />}
      {isLarge && value && (
        <ConfirmModal onConfirm={() => setIsLarge(false)}>
          <img src={value} alt="" className={styles.large} />
        </ConfirmModal>
      )}
    </div>
  )
})
