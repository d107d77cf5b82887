import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { AccountType } from 'src/core/account-types'
import { EMAIL_PATTERN } from 'src/core/email-pattern'
import { classNames } from '../UI/class-names'
import { Icon } from '../UI/Icon/Icon'
import { useTranslation } from '../UI/use-translation'
import { AvatarField } from './AvatarField'
import styles from './AccountForm.module.css'
import { useAccountForm } from './account-form'
import { DataField } from './DataField'
import type { Entry } from './field-lists'

type Props = {
  required: readonly Entry[]
  optional: readonly Entry[]
  isOpen: boolean
  /** After the fields that have to be filled. */
  children: ReactNode
  onToggle: () => void
}

/** How many of the first fields stand beside the picture. */
const BESIDE_PICTURE: Partial<Record<AccountType, number>> = { [AccountType.Private]: 2, [AccountType.Company]: 1 }

/** What has to be filled, and behind a fold what may be added. */
export const FormFields = observer(function FormFields({ required, optional, isOpen, children, onToggle }: Props) {
  const t = useTranslation()
  const { store } = useAccountForm()
  const beside = BESIDE_PICTURE[store.accountType!] ?? 0
  return (
    <>
      <div className={styles.lead}>
        <AvatarField />
        <div className={styles.fields}>{required.slice(0, beside).map(draw)}</div>
      </div>
      {required.slice(beside).map(draw)}
      {optional.length > 0 && (
        <>
          <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={onToggle}>
            {t('buttons.advanced')}
            <Icon name={isOpen ? 'arrowUp' : 'arrowDown'} size={20} />
          </button>
          {/* Closed, its fields keep their values and are checked with the others. */}
          <div className={classNames(styles.fields, styles.extra, !isOpen && styles.closed)}>{optional.map(draw)}</div>
        </>
      )}
      {children}
    </>
  )
})

const draw = (entry: Entry) => (
  <div key={entry.name} data-field={entry.name} className={entry.size && styles[entry.size]}>
    {'row' in entry ? <EntryField entry={entry} /> : <entry.Component />}
  </div>
)

/** An address that a link has brought is the one that the invitation went to; a damaged one can be corrected. */
const EntryField = observer(function EntryField({ entry }: { entry: Extract<Entry, { row: unknown }> }) {
  const { store } = useAccountForm()
  const link = store._root.oUrlParserManagerStore.oUrlAuthParserStore
  const isGiven = link?.cHaveEntityInfo && EMAIL_PATTERN.test(String(link.oValues?.em))
  return <DataField row={entry.row} disabled={entry.name === 'privateEmail' && isGiven} />
})
