import { type KeyboardEvent, useId, useRef, useState } from 'react'
import { type SelectOption, toSearchKey } from './search-options'

const PAGE = 10
const TYPING_PAUSE = 800

type Config = {
  options: readonly SelectOption[]
  /** The value of the current choice: where the list opens. */
  chosen?: string
  /** Letters go into a search box; otherwise they jump to the option that starts with them. */
  searchable?: boolean
  disabled?: boolean
  onChoose: (option: SelectOption) => void
  onOpenChange?: (isOpen: boolean) => void
}

/** `byKey`: the list has to scroll to it. */
type Active = { index: number; byKey: boolean }

/**
 * The keyboard and the open list of everything that drops down. The focus stays on the control. Of thousands of options
 * only those in view are drawn; `@ariakit/react` doesn't export the library's own part for that, `SelectRenderer`, and its
 * popover alone doubles what opening such a list costs.
 */
export function useDropdown({ options, chosen, searchable, disabled, onChoose, onOpenChange }: Config) {
  const listId = useId()
  const [active, setActive] = useState<Active | null>(null)
  const typed = useRef({ text: '', time: 0 })
  const isOpen = active !== null
  const last = options.length - 1
  const index = active ? Math.min(active.index, last) : -1

  const moveTo = (next: number) => setActive({ index: Math.max(0, Math.min(next, last)), byKey: true })
  const open = () => {
    if (disabled || isOpen) return
    moveTo(options.findIndex(({ value }) => value === chosen))
    onOpenChange?.(true)
  }
  const close = () => {
    if (!isOpen) return
    setActive(null)
    onOpenChange?.(false)
  }
  const choose = (option: SelectOption | undefined) => {
    close()
    if (option) onChoose(option)
  }

  const jumpTo = (letter: string, time: number) => {
    const text = time - typed.current.time < TYPING_PAUSE ? typed.current.text + letter : letter
    typed.current = { text, time }
    const found = options.findIndex(({ label }) => toSearchKey(label).startsWith(toSearchKey(text)))
    if (found >= 0) moveTo(found)
  }

  /** What a key does; false when it is none of the list's. */
  const act = ({ key, timeStamp, ctrlKey, metaKey }: KeyboardEvent): boolean => {
    const isLetter = key.length === 1 && !ctrlKey && !metaKey
    if (!isOpen) {
      const opens = key === 'ArrowDown' || key === 'ArrowUp' || (key === ' ' && !searchable)
      if (opens || isLetter) open()
      if (isLetter && !opens && !searchable) jumpTo(key, timeStamp)
      return opens
    }
    const target: Record<string, number> = {
      ArrowDown: index + 1,
      ArrowUp: index - 1,
      PageDown: index + PAGE,
      PageUp: index - PAGE,
      ...(!searchable && { Home: 0, End: last }),
    }
    if (key in target) moveTo(target[key])
    else if (key === 'Enter' || (key === ' ' && !searchable)) choose(options[index])
    else if (key === 'Escape') close()
    else {
      if (key === 'Tab') close()
      else if (isLetter && !searchable) jumpTo(key, timeStamp)
      return false
    }
    return true
  }

  return {
    isOpen,
    close,
    toggle: isOpen ? close : open,
    /** The list has other options now. */
    restart: () => setActive({ index: 0, byKey: true }),
    handleKeyDown: (event: KeyboardEvent) => {
      if (disabled || event.nativeEvent.isComposing || !act(event)) return
      // The key is dealt with: it neither answers the dialog nor submits the form around the field.
      event.preventDefault()
      event.stopPropagation()
    },
    controlProps: {
      role: 'combobox',
      'aria-haspopup': 'listbox',
      'aria-expanded': isOpen,
      'aria-controls': isOpen ? listId : undefined,
      'aria-activedescendant': index >= 0 ? `${listId}-${index}` : undefined,
    } as const,
    listProps: {
      id: listId,
      options,
      index,
      byKey: active?.byKey ?? false,
      onPoint: (next: number) => {
        if (next !== index) setActive({ index: next, byKey: false })
      },
      onChoose: choose,
    },
  }
}
