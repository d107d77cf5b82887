import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { labelled } from 'src/core/language/i18n'
import { t } from '../../texts'
import { LabeledDropDownField, LabeledInputField } from '../kit/fields'
import { Popup } from '../kit/Popup'
import { QidoButton } from '../kit/QidoButton'
import { Tick } from '../kit/Tick'
import styles from './ColumnMenu.module.css'
import { GRID_COLUMNS, type QidoGridField } from './grid-columns'
import {
  type ColumnFilter,
  type Condition,
  NO_CONDITIONS,
  type Operator,
  OPERATORS,
  type TextFilter,
} from './text-filter'

type MenuProps<F extends ColumnFilter> = { title: string; filter: F; onChange: (filter: F) => void }

const ConditionMenu = observer(function ConditionMenu({ title, filter, onChange }: MenuProps<TextFilter>) {
  const operators = (Object.keys(OPERATORS) as Operator[]).map(id => ({ id, text: t(`controls.${id}`) }))
  const renderCondition = (index: 0 | 1) => {
    const condition = filter.conditions[index]
    const change = (part: Partial<Condition>) => {
      const conditions = filter.conditions.with(index, { ...condition, ...part })
      onChange({ ...filter, conditions: conditions as unknown as TextFilter['conditions'] })
    }
    return (
      <>
        <LabeledDropDownField
          id={`operator-${index}`}
          label={title}
          hasHiddenLabel={index > 0}
          options={operators}
          value={condition.operator}
          onChange={operator => change({ operator: operator as Operator })}
        />
        <LabeledInputField
          id={`text-${index}`}
          label={title}
          hasHiddenLabel
          value={condition.text}
          onChange={({ target }) => change({ text: target.value })}
        />
      </>
    )
  }
  return (
    <>
      {renderCondition(0)}
      <div className={styles.join}>
        {[false, true].map(isOr => (
          <Tick
            key={String(isOr)}
            type="radio"
            name="join"
            checked={filter.isOr === isOr}
            onChange={() => onChange({ ...filter, isOr })}
          >
            {t(isOr ? 'controls.or' : 'controls.and')}
          </Tick>
        ))}
      </div>
      {renderCondition(1)}
    </>
  )
})

const ValuesMenu = observer(function ValuesMenu(props: MenuProps<readonly string[]> & { values: readonly string[] }) {
  const { title, filter, onChange, values } = props
  const [query, setQuery] = useState('')
  // What was chosen on another page can be taken back here.
  const all = [...new Set([...filter.filter(value => !values.includes(value)), ...values])]
  const found = all.filter(value => value.toLocaleLowerCase().includes(query.trim().toLocaleLowerCase()))
  return (
    <>
      <LabeledInputField
        id="values"
        label={labelled(title, t('buttons.search'))}
        hasHiddenLabel
        placeholder={t('buttons.search')}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
      />
      <div className={styles.values}>
        {found.map(value => (
          <Tick
            key={value}
            checked={filter.includes(value)}
            onChange={({ target }) =>
              onChange(target.checked ? [...filter, value] : filter.filter(other => other !== value))
            }
          >
            {value || '–'}
          </Tick>
        ))}
      </div>
    </>
  )
})

type Props = {
  field: QidoGridField
  anchor: HTMLElement
  filter: ColumnFilter | undefined
  /** Those of the page, in the column's order. */
  values: readonly string[]
  onChange: (filter: ColumnFilter | undefined) => void
  onClose: () => void
}

/** The filter of a column works while somebody types or ticks. */
export const ColumnMenu = observer(function ColumnMenu({ field, anchor, filter, values, onChange, onClose }: Props) {
  const { menu, titleKey } = GRID_COLUMNS[field]
  const title = t(titleKey)
  // Conditions without a text filter nothing, and TanStack Table forgets them: here they stay while the menu is open.
  const [draft, setDraft] = useState(filter ?? (menu === 'condition' ? NO_CONDITIONS : []))
  const change = (next: ColumnFilter) => {
    setDraft(next)
    onChange(next)
  }
  return (
    <Popup anchor={anchor} label={t('controls.filter', { name: title })} onClose={onClose}>
      <div className={styles.menu}>
        {'conditions' in draft ? (
          <ConditionMenu title={title} filter={draft} onChange={change} />
        ) : (
          <ValuesMenu title={title} filter={draft} onChange={change} values={values} />
        )}
        <QidoButton fillMode="flat" onClick={() => change(menu === 'condition' ? NO_CONDITIONS : [])}>
          {t('controls.clear')}
        </QidoButton>
      </div>
    </Popup>
  )
})
