/*
 * Draws a round picture of a person or thing with a ring, content at the corners and a status dot.
 * Avatar makes the outer element, a button if it can be clicked, and scales everything from one
 * size; Face decides what is seen inside. Face tries a given icon first, then the picture, then
 * initials, and last the glyph of the account type.
 */
import { type CSSProperties, type ReactNode, useState } from 'react'
import type { AccountType } from 'src/core/accounts/account-types'
import type { Gender } from 'src/core/records/record-enums'
import { classNames } from '../class-names'
import { hasContent } from '../has-content'
import { Icon, type IconName } from '../Icon/Icon'
import { getAccountTypeIcon } from './account-type-icon'
import styles from './Avatar.module.css'
import { initialsOf } from './initials'

/** The state of the ring. */
export enum AvatarPulsation {
  /**
   * The values double as class names in the style sheet, so both must change together.
   */
  Success = 'Success',
  Danger = 'Danger',
  Warning = 'Warning',
}

export type AvatarProps = {
  /** Pixels across. */
  size?: number
  pulsation?: AvatarPulsation
  accountType?: AccountType | null
  gender?: Gender | null
  imageSrc?: string | null
  firstName?: string | null
  lastName?: string | null
  /**
   * Wins over idleStatus when both are set.
   */
  forcedOnlineStatus?: boolean
  /** Not online, but reachable later. */
  idleStatus?: boolean
  /** Replaces everything else. */
  icon?: IconName
  iconClassName?: string
  /** Lies over a picture or initials. */
  overlay?: ReactNode
  topLeftContent?: ReactNode
  topRightContent?: ReactNode
  bottomLeftContent?: ReactNode
  /**
   * Takes the place of the status dot.
   */
  bottomRightContent?: ReactNode
  onClick?: () => void
  /** Names the button where the avatar shows no name. */
  label?: string
  className?: string
}

export function Avatar(props: AvatarProps) {
  const { size = 48, pulsation, forcedOnlineStatus, idleStatus, onClick } = props
  // The keys are class names too. The fourth corner is handled apart, because it may hold the dot.
  const corners = {
    topLeft: props.topLeftContent,
    topRight: props.topRightContent,
    bottomLeft: props.bottomLeftContent,
  }
  // Used only for a button. Without label and names it is empty, and the attribute is left out.
  const name = props.label ?? [props.firstName, props.lastName].filter(Boolean).join(' ')
  const Element = onClick ? 'button' : 'span'
  // Small avatars get relatively larger letters: 48 gives 19.2 pixels, 24 gives 12.
  const fontSize = size * (size > 24 ? 0.4 : 0.5)
  return (
    <Element
      {...(onClick && { type: 'button', 'aria-label': name || undefined, onClick: () => onClick() })}
      className={classNames(styles.avatar, size <= 24 && styles.small, pulsation && styles[pulsation], props.className)}
      style={{ width: size, height: size, fontSize, '--ring': `${size * 0.07}px` } as CSSProperties}
    >
      <Face {...props} size={size} />
      {Object.entries(corners).map(
        ([corner, content]) =>
          hasContent(content) && (
            <span key={corner} className={classNames(styles.corner, styles[corner])}>
              {content}
            </span>
          ),
      )}
      {hasContent(props.bottomRightContent) ? (
        <span className={classNames(styles.corner, styles.bottomRight)}>{props.bottomRightContent}</span>
      ) : (
        (forcedOnlineStatus || idleStatus) && (
          <span
            className={classNames(styles.corner, styles.bottomRight, styles.dot, !forcedOnlineStatus && styles.idle)}
          />
        )
      )}
    </Element>
  )
}

function Face({ size = 48, icon, iconClassName, imageSrc, overlay, ...person }: AvatarProps) {
  // Keeps the address that failed, not just a flag, so a new imageSrc is tried again.
  const [failedSrc, setFailedSrc] = useState<string>()
  // Larger, it would run into what stands at the corners.
  const glyphSize = size * 0.62
  // Ends here, so an overlay is not drawn over an icon; the same holds for the account glyph
  // below.
  if (icon) return <Icon name={icon} size={glyphSize} className={iconClassName} />

  // After a failed load this is null, and the initials or the glyph take over.
  const picture = imageSrc && imageSrc !== failedSrc ? imageSrc : null
  const initials = initialsOf(person.firstName ?? '', person.lastName ?? '')
  if (!picture && !initials)
    return <Icon name={getAccountTypeIcon(person.accountType, person.gender)} size={glyphSize} />
  return (
    <>
      {picture ? (
        <img src={picture} alt="" onError={() => setFailedSrc(picture)} />
      ) : (
        // The whole name stands beside them, or names the button around them: initials are drawn, not read.
        <i className={styles.initials} data-initials={initials} />
      )}
      {hasContent(overlay) && <span className={styles.overlay}>{overlay}</span>}
    </>
  )
}
