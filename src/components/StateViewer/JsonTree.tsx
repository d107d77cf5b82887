import { untracked } from 'mobx'
import { observer } from 'mobx-react-lite'
import { createContext, useContext, useMemo, useState } from 'react'
import { MASK } from 'src/core/base/debug'
import { COMPUTED_SIGN, OBSERVABLE_SIGN } from 'src/stores/debug/observable-state'
import { isBranch, listNodes } from 'src/stores/debug/tree-nodes'
import { classNames } from '../UI/class-names'
import { Icon } from '../UI/Icon/Icon'
import styles from './JsonTree.module.css'

type Props = {
  /** None: its members stand at the top. */
  name?: string
  value: unknown
  /** Open from the start. */
  expanded?: boolean
}

/** Whether trees stay as they were when somebody opened them. Others follow what they show. */
export const StillContext = createContext(false)

/** Data as a tree. Only what is open is read and drawn. */
// oxlint-disable-next-line mobx/missing-observer -- its nodes read
export const JsonTree = ({ name, value, expanded }: Props) => (
  <div className={styles.tree}>
    {name === undefined && isBranch(value) ? (
      <Nodes of={value} expanded={expanded} />
    ) : (
      <Node name={name ?? ''} value={value} expanded={expanded} />
    )}
  </div>
)

const Nodes = observer(function Nodes({ of: value, expanded }: { of: object; expanded?: boolean }) {
  const isStill = useContext(StillContext)
  const found = useMemo(() => (isStill ? untracked(() => listNodes(value)) : null), [isStill, value])
  const nodes = found ?? listNodes(value)
  if (!nodes.length) return <div className={classNames(styles.leaf, styles.nothing)}>-</div>
  return nodes.map(node => <Node key={node.name} {...node} expanded={expanded} />)
})

// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
function Node({ name, value, expanded = false }: { name: string; value: unknown; expanded?: boolean }) {
  const [isOpen, setOpen] = useState(expanded)
  if (!isBranch(value)) {
    return (
      <div className={styles.leaf}>
        <Name>{name}</Name>
        <span className={classNames(styles.value, isFaint(value) && styles.nothing)}>{describe(value)}</span>
      </div>
    )
  }
  return (
    <details className={styles.branch} open={isOpen} onToggle={event => setOpen(event.currentTarget.open)}>
      <summary>
        <Icon name="arrowRight" size={16} />
        <Name>{name}</Name>
      </summary>
      {isOpen && (
        <div className={styles.below}>
          <Nodes of={value} />
        </div>
      )}
    </details>
  )
}

// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
function Name({ children: name }: { children: string }) {
  const sign = [OBSERVABLE_SIGN, COMPUTED_SIGN].find(mark => name.startsWith(mark))
  return (
    <span className={styles.name}>
      {sign && <i className={sign === OBSERVABLE_SIGN ? styles.observed : styles.computed} />}
      {name.slice(sign?.length)}
    </span>
  )
}

const isFaint = (value: unknown) => value === MASK || value === null || value === undefined

function describe(value: unknown): string {
  if (value === MASK) return '••••••'
  return typeof value === 'string' ? `"${value}"` : String(value)
}
