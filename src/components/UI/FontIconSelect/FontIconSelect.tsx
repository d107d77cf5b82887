/*
 * A button with the current icon opens a popup of numbered icon buttons; a press there reports the
 * number and closes the popup. The choice is not kept here: the opener and the pressed mark change
 * only when the caller passes the new number back as value.
 */
import { classNames } from '../class-names'
import { Icon } from '../Icon/Icon'
import { PopupActions } from '../PopupActions/PopupActions'
import { useTranslation } from '../use-translation'
import styles from './FontIconSelect.module.css'

type Props = {
  /** Icons are numbered from 1. */
  count: number
  /**
   * Left out, icon 1 counts as chosen. A number outside 1 to count marks no button, though the
   * opener still asks for its class.
   */
  value?: number
  /** The style class that draws an icon. */
  getIconClass: (icon: number) => string
  onChange: (icon: number) => void
}

/** Chooses one of many pictures. */
export function FontIconSelect({ count, value = 1, getIconClass, onChange }: Props) {
  const t = useTranslation()
  return (
    <PopupActions
      hasFields
      getPopupClassName={() => styles.popup}
      renderOpener={(isOpen, toggle) => (
        <button
          type="button"
          aria-label={t('content.labels.icon')}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          className={styles.opener}
          onClick={toggle}
        >
          <span className={getIconClass(value)} />
          <Icon name="arrowDown" size={16} />
        </button>
      )}
    >
      {close => (
        <div className={styles.icons}>
          {Array.from({ length: count }, (_, index) => index + 1).map(icon => (
            <button
              key={icon}
              type="button"
              aria-label={`${t('content.labels.icon')} ${icon}`}
              aria-pressed={icon === value}
              className={classNames(styles.icon, icon === value && styles.chosen)}
              onClick={() => {
                // Hands over the number, not the index: with a count of 3 the buttons give 1, 2
                // and 3. The chosen icon reports itself again when pressed.
                onChange(icon)
                close()
              }}
            >
              <span className={getIconClass(icon)} />
            </button>
          ))}
        </div>
      )}
    </PopupActions>
  )
}
