import { observer } from 'mobx-react-lite'
import { useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { formatUserId } from 'src/core/language/formatters'
import { USER_ID_LENGTH, validateUserId } from 'src/core/accounts/user-id'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { SessionContext } from '../../contexts'
import { Input, type InputProps } from '../../UI/Input/Input'
import { Label } from '../../UI/Label/Label'

type Props = Pick<InputProps, 'name' | 'label' | 'placeholder' | 'className' | 'disabled' | 'error' | 'onBlur'> & {
  defaultValue?: string
  /** What was said of the id before no longer counts. */
  onEdit?: () => void
  /** Hears of the empty text too. */
  onValidUserId: (id: string) => void
}

const readDigits = (text: string) => text.replace(/\D/g, '')

/** Whose id it is: a number alone doesn't show that it is the wrong person's. */
function useOwner(id: string): string {
  const session = useContext(SessionContext)
  const [owner, setOwner] = useState({ id: '', text: '' })
  useEffect(() => {
    if (!session || !validateUserId(id)) return
    let isWanted = true
    session.contactsStore.getShortContact(id).then(
      contact => {
        if (!isWanted || !(contact.name || contact.firstName)) return
        const name = getContactFullName(contact, false, session.userSettingsStore.oLastNameIsFirst)
        setOwner({ id, text: [name, contact.city].filter(Boolean).join(' · ') })
      },
      error => console.warn('Whose id it is can’t be told', error),
    )
    return () => void (isWanted = false)
  }, [session, id])
  return owner.id === id ? owner.text : ''
}

/** One user's id. Whoever uses it hears of ids that belong to somebody, not of every digit. */
export const UserIdInput = observer(function UserIdInput(props: Props) {
  const { defaultValue = '', error, onEdit, onValidUserId, ...rest } = props
  const session = useContext(SessionContext)
  const input = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState({ digits: defaultValue, caret: -1 })
  const [ownError, setOwnError] = useState<string>()
  const checks = useRef(0)
  const owner = useOwner(typed.digits)

  // The blanks between the groups come and go: left alone, the caret would jump to the end.
  useLayoutEffect(() => {
    if (typed.caret >= 0) input.current?.setSelectionRange(typed.caret, typed.caret)
  }, [typed])

  const check = async (id: string) => {
    const turn = ++checks.current
    if (id && !validateUserId(id)) return setOwnError('forms.errors.user_id_invalid')
    setOwnError(undefined)
    const exists = id === '' || (await session?.contactsStore.isRemoteContactExist(id))
    if (turn !== checks.current) return // something else has been typed meanwhile
    if (exists === false) setOwnError('forms.errors.user_not_found')
    else onValidUserId(id)
  }

  const handleChange = (text: string) => {
    const digits = readDigits(text)
    const kept = digits.length > USER_ID_LENGTH ? typed.digits : digits
    const digitsBefore = readDigits(text.slice(0, input.current?.selectionStart ?? text.length)).length
    const caret = formatUserId(kept.slice(0, Math.max(0, digitsBefore - digits.length + kept.length))).length
    setTyped({ digits: kept, caret })
    if (kept === typed.digits) return
    onEdit?.()
    void check(kept)
  }

  return (
    <>
      <Input
        {...rest}
        ref={input}
        value={formatUserId(typed.digits)}
        error={ownError ?? error}
        inputMode="numeric"
        autoComplete="off"
        onChange={handleChange}
      />
      {owner && <Label>{owner}</Label>}
    </>
  )
})
