/*
 * Shows the label of an account type and the account's id, formatted for reading and with a button
 * that copies it. A second id, the inviter's, appears only after repeated clicks on the type
 * label. The clicks are counted in the component, so a badge that is mounted anew starts again
 * from zero.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { AccountType } from 'src/core/accounts/account-types'
import { ACCOUNT_TYPE_LABELS } from 'src/core/accounts/account-types'
import { formatUserId } from 'src/core/language/formatters'
import { copyText } from '../copy-text'
import { IconButton } from '../UI/IconButton/IconButton'
import { useTranslation } from '../UI/use-translation'
import styles from './Profile.module.css'

type Props = { accountType?: AccountType; quorlId: string; inviterId?: string; className?: string }

/** The inviter is of use to support only: it is there for who knows where to press. */
const INVITER_ID_REVEAL_CLICKS = 4

/** What an account is, and the id that others find it by. */
export const ProfileBadge = observer(function ProfileBadge({ accountType, quorlId, inviterId, className }: Props) {
  const t = useTranslation()
  // Three clicks show nothing, the fourth reveals the id. Without an inviterId clicks aren't
  // counted.
  const [presses, setPresses] = useState(0)
  return (
    <div className={className}>
      <div className={styles.type} onClick={() => inviterId && setPresses(presses + 1)}>
        {t.text((accountType && ACCOUNT_TYPE_LABELS[accountType]) ?? '')}
      </div>
      {inviterId && presses >= INVITER_ID_REVEAL_CLICKS && <Id label="Inviter ID" id={inviterId} />}
      <Id label={t('content.quorl_id')} id={quorlId} />
    </div>
  )
})

/**
 * The id is formatted only for the eye: copyText gets the raw one. The bdi element keeps the
 * direction of the id apart from the text around it in right-to-left languages.
 */
const Id = observer(function Id({ label, id }: { label: string; id: string }) {
  const t = useTranslation()
  return (
    <div>
      <span className={styles.label}>{label}</span>
      <div className={styles.id}>
        <bdi>{formatUserId(id)}</bdi>
        <IconButton icon="copy" tooltipText={t('buttons.copy')} onClick={() => copyText(id)} />
      </div>
    </div>
  )
})
