/*
 * Shows a profile for reading only, as one folding section for each step of the store. A preloader
 * stands in until there is data, and a failed load gives a placeholder with a button to try again.
 * On the way to the screen raw values become text: language codes turn into names and translation
 * keys into translations. The general section also carries the picture, the badge and the company
 * and department of the person.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { Gender } from 'src/core/records/record-enums'
import { i18n } from 'src/core/language/i18n'
import { SPOKEN_LANGUAGES_BY_CODE } from 'src/core/places/spoken-languages'
import type { ShortContact } from 'src/storage/records'
import type { ProfileField, ProfileStep } from 'src/stores/user-data/profile-steps'
import type { UserProfileStore } from 'src/stores/user-data/user-profile-store'
import { ContactItem } from '../contacts/ContactItem/ContactItem'
import { Avatar } from '../UI/Avatar/Avatar'
import { attempt } from '../attempt'
import { Button } from '../UI/Button/Button'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { Placeholder } from '../UI/Placeholder/Placeholder'
import { Preloader } from '../UI/Preloader/Preloader'
import { type Translate, useTranslation } from '../UI/use-translation'
import { FoldSection } from './FoldSection'
import styles from './Profile.module.css'
import { ProfileBadge } from './ProfileBadge'

/**
 * The keys stay literal types through "as const", instead of widening to string.
 */
const SEX = {
  [Gender.Male]: 'forms.options.male',
  [Gender.Female]: 'forms.options.female',
  [Gender.Other]: 'forms.options.other',
} as const

/**
 * The language's own name for itself comes first, and an empty one falls back to name. A code that
 * the table doesn't hold is shown as it is.
 */
const describeLanguage = (code: string) => {
  const language = SPOKEN_LANGUAGES_BY_CODE[code]
  return language ? language.native_name || language.name : code
}
/**
 * A value may be a translation key or free text. Only what i18n can find is translated, the rest
 * is shown unchanged.
 */
const translateKey = (value: string, t: Translate) => (i18n.find(value) === undefined ? value : t.text(value))

function describeValue({ name, value }: ProfileField, t: Translate): string {
  // What isn't a string is a list, and its items are described one by one: two languages become
  // two names with a comma between them. An empty list gives an empty text.
  if (typeof value !== 'string') {
    return value.map(item => (name === 'spokenLanguages' ? describeLanguage(item) : translateKey(item, t))).join(', ')
  }
  // The "in" test has to come before the cast: a gender that SEX doesn't hold goes through
  // translateKey like other values.
  return name === 'gender' && value in SEX ? t(SEX[value as Gender]) : translateKey(value, t)
}

/** The profile that a store has opened, in sections that fold. */
export const ProfilePreview = observer(function ProfilePreview({ store }: { store: UserProfileStore }) {
  const t = useTranslation()
  const { oData, oLoading, steps } = store
  // Holds the places of the open sections, not their names; the first is open at the start.
  // Several can be open at once: from [0], a press on the third section gives [0, 2], and another
  // on the first leaves [2].
  const [open, setOpen] = useState<readonly number[]>([0])
  const toggle = (index: number) =>
    setOpen(open.includes(index) ? open.filter(other => other !== index) : [...open, index])
  // Loading is tested first, so a repeated load shows the preloader and not the former data or
  // failure. The hooks stand above this return because they have to run in the same order at each
  // render.
  if (oLoading || !oData) return <Preloader loading={oLoading} transparent />
  if (oData.failed)
    return (
      <Placeholder
        icon="privateUser"
        title={t('content.descriptions.no_profile_data_title')}
        after={
          <Button className={styles.again} onClick={attempt(store.updateProfileData)}>
            {t('buttons.try_again')}
          </Button>
        }
      />
    )
  return steps.map((step, index) => (
    <FoldSection key={step.name} title={t(step.title)} isOpen={open.includes(index)} onToggle={() => toggle(index)}>
      {step.name === 'general' && <Person store={store} />}
      <Facts step={step} />
    </FoldSection>
  ))
})

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const Facts = ({ step }: { step: ProfileStep }) => {
  const t = useTranslation()
  return (
    <dl className={styles.facts}>
      {step.fields.map(field => (
        <ProfilePreviewField key={field.name} label={t(field.title)} value={describeValue(field, t)} />
      ))}
    </dl>
  )
}

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const ProfilePreviewField = ({ label, value }: { label: string; value: ReactNode }) => (
  <div>
    <dt className={styles.label}>{label}</dt>
    <dd>{value}</dd>
  </div>
)

const Person = observer(function Person({ store }: { store: UserProfileStore }) {
  const t = useTranslation()
  // Can only become true for a contact with a picture, since the avatar gets no click handler
  // otherwise. The enlarged image therefore has a source when it opens.
  const [isLarge, setIsLarge] = useState(false)
  // ProfilePreview has already sorted these cases out, but the types don't carry that over to this
  // component. As an observer it can also be redrawn by itself when oData changes.
  if (!store.oData || store.oData.failed) return null
  const { contact } = store.oData
  // Either parent may be null or undefined and is then skipped while drawing, so a person without
  // a department gets just the company.
  const parents: [string, ShortContact | null | undefined][] = [
    [t('forms.labels.company'), contact.parentCompany],
    [t('forms.options.department'), contact.parentDepartment],
  ]
  return (
    <>
      <div className={styles.person}>
        <Avatar
          size={96}
          imageSrc={contact.avatar}
          firstName={contact.firstName}
          lastName={contact.name}
          accountType={contact.accountType}
          gender={contact.gender}
          onClick={contact.avatar ? () => setIsLarge(true) : undefined}
        />
        <ProfileBadge accountType={contact.accountType} quorlId={contact.id} inviterId={contact.inviterId} />
      </div>
      {parents.map(
        ([label, parent]) =>
          parent && (
            <dl key={parent.id}>
              <ProfilePreviewField
                label={label}
                value={<ContactItem contactData={parent} className={styles.parent} />}
              />
            </dl>
          ),
      )}
      {isLarge && (
        <ConfirmModal onConfirm={() => setIsLarge(false)}>
          <img src={contact.avatar} alt="" className={styles.picture} />
        </ConfirmModal>
      )}
    </>
  )
})
