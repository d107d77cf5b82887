/*
 * Renders the entries of a field list, either in plain view or behind a fold that the parent opens
 * and closes. An entry with a `row` becomes a `DataField`; any other entry brings its own
 * component, which takes no props and gets what it needs elsewhere.
 */
import { observer } from 'mobx-react-lite'
import { classNames } from '../UI/class-names'
import { Icon } from '../UI/Icon/Icon'
import { useTranslation } from '../UI/use-translation'
import styles from './AccountForm.module.css'
import { DataField } from './DataField'
import type { Entry } from './field-lists'

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const FormFields = ({ entries }: { entries: readonly Entry[] }) =>
  entries.map(entry => (
    <div key={entry.name} data-field={entry.name} className={entry.size && styles[entry.size]}>
      {'row' in entry ? <DataField row={entry.row} /> : <entry.Component />}
    </div>
  ))

/**
 * The open state belongs to the parent: `onToggle` only asks for a change.
 */
type Props = { entries: readonly Entry[]; isOpen: boolean; onToggle: () => void }

/** Behind a fold: what may be added. */
export const OptionalFields = observer(function OptionalFields({ entries, isOpen, onToggle }: Props) {
  const t = useTranslation()
  // Without entries the button is left out too, as there would be nothing to unfold.
  if (!entries.length) return null
  return (
    <>
      <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={onToggle}>
        {t('buttons.advanced')}
        <Icon name={isOpen ? 'arrowUp' : 'arrowDown'} size={20} />
      </button>
      {/* Closed, its fields keep their values and are checked with the others. */}
      <div className={classNames(styles.fields, styles.extra, !isOpen && styles.closed)}>
        <FormFields entries={entries} />
      </div>
    </>
  )
})
