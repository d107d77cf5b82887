import type { KeyboardEventHandler, ReactNode, SubmitEvent } from 'react'

type Props = {
  onSubmit?: (event: SubmitEvent<HTMLFormElement>) => unknown
  onKeyDown?: KeyboardEventHandler<HTMLFormElement>
  className?: string
  children?: ReactNode
}

/** A form whose fields are checked by the app, not by the browser. */
export function Form({ onSubmit, onKeyDown, className, children }: Props) {
  return (
    <form
      noValidate
      autoComplete="off"
      className={className}
      onKeyDown={onKeyDown}
      onSubmit={event => {
        event.preventDefault()
        // A dialog's form may sit inside another one in the component tree.
        event.stopPropagation()
        onSubmit?.(event)
      }}
    >
      {children}
    </form>
  )
}
