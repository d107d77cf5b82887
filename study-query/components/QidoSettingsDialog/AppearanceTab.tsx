import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { t } from '../../texts'
import { LabeledInputField } from '../kit/fields'
import { QidoButton } from '../kit/QidoButton'
import { useQidoRoot } from '../qido-root-context'
import styles from './AppearanceTab.module.css'
import { LogoUploadField } from './LogoUploadField'

const NOTE_MS = 3000

export const AppearanceTab = observer(function AppearanceTab() {
  const { oLogo, oTitle, setLogo, setTitle } = useQidoRoot().settingsStore
  const [isRemoved, setRemoved] = useState(false)
  const [isTouched, setTouched] = useState(false)

  useEffect(() => {
    if (!isRemoved) return
    const timer = setTimeout(() => setRemoved(false), NOTE_MS)
    return () => clearTimeout(timer)
  }, [isRemoved])

  return (
    <form className={styles.form} onSubmit={event => event.preventDefault()}>
      <LogoUploadField
        label={t('forms.labels.logo')}
        onImage={image => {
          setLogo(image)
          setRemoved(false)
        }}
        onPick={() => setRemoved(false)}
      />
      {oLogo && (
        <QidoButton
          fillMode="flat"
          themeColor="error"
          onClick={() => {
            setLogo(null)
            setRemoved(true)
          }}
        >
          {t('buttons.remove_logo')}
        </QidoButton>
      )}
      {isRemoved && (
        <p role="status" className={styles.done}>
          {t('flash.logo_removed')}
        </p>
      )}
      <LabeledInputField
        id="title"
        label={t('forms.labels.title')}
        value={oTitle}
        touched={isTouched}
        validationMessage={oTitle.trim() ? undefined : t('forms.validation.required')}
        onChange={({ target }) => setTitle(target.value)}
        onBlur={() => setTouched(true)}
      />
    </form>
  )
})
