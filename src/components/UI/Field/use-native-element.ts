import { type Ref, type RefObject, useImperativeHandle, useRef } from 'react'

/** The reference to a field's native element, which the form around the field gets too. */
export function useNativeElement<T extends HTMLElement>(formRef: Ref<HTMLElement> | undefined): RefObject<T | null> {
  const element = useRef<T>(null)
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(formRef, () => element.current)
  return element
}
