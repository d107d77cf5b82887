/*
 * Shows one form for both making a link and changing one, depending on whether the state that
 * opened it brings a url. The form holds the values by itself until they are confirmed; then they
 * go to insertLink in the links store, which also provides the way to cancel.
 */
import { observer } from 'mobx-react-lite'
import { useForm } from 'react-hook-form'
import { useSession } from 'src/components/contexts'
import { ConnectedController } from 'src/components/forms/ConnectedController'
import { FORM_RULES } from 'src/components/forms/form-rules'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { Form } from 'src/components/UI/Form/Form'
import { Input } from 'src/components/UI/Input/Input'
import { useTranslation } from 'src/components/UI/use-translation'
import type { LinkModalState, LinkValues } from 'src/stores/editor/editor-links-store'

/** Asks for the address of a link, and how it is called. */
export const LinkModal = observer(function LinkModal({ asked }: { asked: LinkModalState }) {
  const t = useTranslation()
  const { closeInsertLink, insertLink } = useSession().editorStore._editorLinksStore
  // A state without a url means a new link: the fields start empty and the title differs.
  const known = 'url' in asked ? asked : null
  // These are taken at the first render, so another state given to the mounted modal wouldn't
  // refill the fields. Where textDisplay has no input, it still reaches insertLink, as the empty
  // default.
  const { control, handleSubmit } = useForm<LinkValues>({
    defaultValues: { url: known?.url ?? '', textDisplay: '', title: known?.title ?? '' },
    mode: 'onBlur',
  })
  // Reached from the confirm button and from submitting the form. insertLink is called with the
  // values only if the url passes its rule; otherwise the modal stays with its errors.
  const submit = () => void handleSubmit(insertLink)()
  return (
    <ConfirmModal
      title={t(known ? 'content.labels.edit_link' : 'content.labels.insert_edit_link')}
      onCancel={closeInsertLink}
      onConfirm={submit}
    >
      <Form onSubmit={submit}>
        <ConnectedController
          as={Input}
          control={control}
          rules={FORM_RULES.link}
          componentProps={{ name: 'url', label: 'URL', type: 'url', autoFocus: true }}
        />
        {asked.type === 'CreateLink' && (
          <ConnectedController
            as={Input}
            control={control}
            componentProps={{ name: 'textDisplay', label: t('forms.labels.text_to_display') }}
          />
        )}
        <ConnectedController
          as={Input}
          control={control}
          componentProps={{ name: 'title', label: t('forms.labels.url_title') }}
        />
      </Form>
    </ConfirmModal>
  )
})
