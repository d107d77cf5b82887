/*
 * Shows the errors that the link store has gathered, in one of three dialogs, and calls the
 * store's `finish` when the user confirms. The choice goes by the message keys: one's own link
 * alone is mere information, errors without any `forms.errors.` key are shown as they are, and
 * everything else makes the link invalid and lists each fault.
 */
import { observer } from 'mobx-react-lite'
import { OWN_LINK, UrlFieldType } from 'src/stores/links/link-fields'
import { useRoot } from '../../contexts'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../../UI/use-translation'

/** What is wrong with the link that was opened. */
export const UrlParserErrorsModal = observer(function UrlParserErrorsModal() {
  const t = useTranslation()
  const { cMergedValidateErrors, finish } = useRoot().oUrlParserManagerStore
  // Has to come first: `every` is true for an empty list, so without errors the dialog about one's
  // own link would open.
  if (!cMergedValidateErrors.length) return null
  // Nothing is wrong with it, and nobody else could give a better one.
  if (cMergedValidateErrors.every(({ error }) => error.message === OWN_LINK))
    return <ConfirmModal info nonClickableOverlay description={t(OWN_LINK)} onConfirm={finish} />
  // Nobody could be asked: it may be good.
  if (!cMergedValidateErrors.some(({ error }) => /^forms\.errors\./.test(error.message))) {
    // The first error speaks for the others here.
    const [{ error }] = cMergedValidateErrors
    return (
      <ConfirmModal error nonClickableOverlay description={t.text(error.message, error.options)} onConfirm={finish} />
    )
  }
  return (
    <ConfirmModal error nonClickableOverlay title={t('headers.content.link_invalid')} onConfirm={finish}>
      <ul>
        {cMergedValidateErrors.map(({ error, fieldInfo }) => (
          <li key={error.message + JSON.stringify(error.options)}>
            {t.text(error.message, error.options)}
            {fieldInfo?.fieldType === UrlFieldType.StringMatch && <Possible values={fieldInfo.matchValues ?? []} />}
          </li>
        ))}
      </ul>
    </ConfirmModal>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Possible({ values }: { values: readonly string[] }) {
  // An empty list still gets a line, which says that no possible values were provided.
  const t = useTranslation()
  return (
    <ul>
      {values.length === 0 && <li>{t('forms.errors.field_string_match_options_not_provided')}</li>}
      {values.map(value => (
        <li key={value}>{value}</li>
      ))}
    </ul>
  )
}
