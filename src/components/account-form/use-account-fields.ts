import { useEffect, useRef, useState } from 'react'
import type { FieldErrors, UseFormReturn } from 'react-hook-form'
import { AccountType } from 'src/core/accounts/account-types'
import type { UserFormValues } from 'src/stores/user-data/form-values'
import type { UserDataStore } from 'src/stores/user-data/user-data-store'
import { type Entry, FIELD_LISTS } from './field-lists'

const NO_ENTRIES: readonly Entry[] = []
const SECTORS_PERIOD_MS = 10_000

/** What the account is asked for: the fields that have to be filled, and behind a fold those that may be. */
export function useAccountFields(
  store: UserDataStore,
  form: UseFormReturn<UserFormValues>,
  onOpenChange?: (isOpen: boolean) => void,
) {
  const { accountType, accountTypeFields, economicSectorsStore } = store
  const [isOpen, setIsOpen] = useState(false)
  const show = (open: boolean) => {
    setIsOpen(open)
    onOpenChange?.(open)
  }

  const hasSectors = accountType === AccountType.Company || accountType === AccountType.Department
  const lacksSectors = hasSectors && !economicSectorsStore.list.length
  useEffect(() => {
    if (!lacksSectors) return
    // Nobody can choose from an empty list, nor send a form that asks for it.
    const timer = setInterval(() => void load(), SECTORS_PERIOD_MS)
    const load = async () => {
      if (await economicSectorsStore.fetchEconomicSectors()) clearInterval(timer)
    }
    void load()
    return () => clearInterval(timer)
  }, [lacksSectors, economicSectorsStore])
  // Whoever comes back to a form sees at once what the server would refuse.
  useEffect(() => {
    if (store.isExistingData) void form.trigger()
  }, [form, store])

  const entries = (accountTypeFields && FIELD_LISTS[accountType!]) || NO_ENTRIES
  const isRequired = ({ name, place }: Entry) =>
    place ? place === 'view' : Boolean(accountTypeFields?.[name]?.required)
  const optional = entries.filter(entry => !isRequired(entry))

  const box = useRef<HTMLDivElement>(null)
  const [failures, setFailures] = useState(0)
  useEffect(() => {
    if (!failures) return
    const wrong = box.current?.querySelector<HTMLElement>('[aria-invalid="true"], [role="alert"]')
    wrong?.focus({ preventScroll: true })
    wrong?.scrollIntoView({ block: 'center' })
  }, [failures])
  const openFault = (errors: FieldErrors<UserFormValues>) => {
    if (optional.some(({ name, further = [] }) => [name, ...further].some(field => field in errors))) show(true)
  }

  return {
    /** Around the fields. */
    box,
    required: entries.filter(isRequired),
    optional,
    isOpen,
    show,
    /** Sends what is right, and leads to what is wrong. */
    async submit(send: (values: UserFormValues) => unknown) {
      let isWrong = false
      await form.handleSubmit(
        async values => {
          await send(values)
        },
        errors => {
          isWrong = true
          openFault(errors)
        },
      )()
      if (isWrong) setFailures(failures + 1) // by now the fields show what is wrong
    },
  }
}
