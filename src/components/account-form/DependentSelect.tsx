import type { ComponentProps } from 'react'
import { LockableSelect } from '../UI/lockable-fields/lockable-fields'

type Props = ComponentProps<typeof LockableSelect> & { onChosen: () => void }

/** Another choice leaves nothing of what depended on the last one. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const DependentSelect = ({ onChosen, onChange, ...props }: Props) => (
  <LockableSelect
    {...props}
    onChange={value => {
      if (value !== props.value) onChosen()
      onChange?.(value)
    }}
  />
)
