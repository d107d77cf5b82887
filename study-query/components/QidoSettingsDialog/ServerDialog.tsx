import { observer } from 'mobx-react-lite'
import { type FormEvent, useState } from 'react'
import type { Credentials } from 'src/core/study-search/messages'
import type { PacsServer } from '../../stores/pacs-store'
import { type QidoTextKey, t } from '../../texts'
import { Dialog } from '../kit/Dialog'
import dialog from '../kit/Dialog.module.css'
import { LabeledInputField } from '../kit/fields'
import { QidoButton } from '../kit/QidoButton'
import { useQidoRoot } from '../qido-root-context'
import { checkServer, type ServerValues, trimServer } from './server-values'
import styles from './ServerDialog.module.css'

const FIELDS: readonly [keyof ServerValues, QidoTextKey][] = [
  ['title', 'forms.labels.pacs_server_title'],
  ['url', 'forms.labels.pacs_server_url'],
  ['username', 'forms.labels.username'],
  ['password', 'forms.labels.password'],
]

type Props = { server: PacsServer | null; credentials?: Credentials; onClose: () => void }

const NO_CREDENTIALS = { username: '', password: '' }

export const ServerDialog = observer(function ServerDialog({ server, credentials = NO_CREDENTIALS, onClose }: Props) {
  const { pacsStore } = useQidoRoot()
  const [start] = useState<ServerValues>({ title: server?.title ?? '', url: server?.url ?? '', ...credentials })
  const [values, setValues] = useState(start)
  const [touched, setTouched] = useState<Partial<Record<keyof ServerValues, boolean>>>({})
  const [isSaving, setSaving] = useState(false)
  const problems = checkServer(values)
  const isChanged = FIELDS.some(([name]) => values[name] !== start[name])
  const canSave = isChanged && !isSaving && !Object.keys(problems).length
  const title = t(server ? 'buttons.edit' : 'buttons.add_pacs_server')

  const save = async (event: FormEvent) => {
    event.preventDefault()
    if (!canSave) return
    setSaving(true)
    const input = trimServer(values)
    const isSaved = server
      ? await pacsStore.updatePacsServer({ ...input, id: server.id })
      : await pacsStore.addPacsServer(input)
    setSaving(false)
    if (isSaved) onClose()
  }

  return (
    <Dialog
      title={title}
      size="form"
      onClose={onClose}
      footer={
        <>
          <QidoButton fillMode="outline" onClick={onClose}>
            {t('buttons.cancel')}
          </QidoButton>
          <QidoButton type="submit" form="server-form" disabled={!canSave}>
            {t('buttons.save')}
          </QidoButton>
        </>
      }
    >
      <form id="server-form" className={`${dialog.body} ${styles.form}`} onSubmit={event => void save(event)}>
        {FIELDS.map(([name, labelKey]) => (
          <LabeledInputField
            key={name}
            id={`server-${name}`}
            label={t(labelKey)}
            type={name === 'password' ? 'password' : 'text'}
            inputMode={name === 'url' ? 'url' : undefined}
            autoComplete={name === 'password' ? 'new-password' : 'off'}
            data-first={name === 'title' || undefined}
            required={name === 'title' || name === 'url'}
            value={values[name]}
            touched={touched[name]}
            validationMessage={problems[name] && t(problems[name])}
            onChange={({ target }) => setValues({ ...values, [name]: target.value })}
            onBlur={() => setTouched({ ...touched, [name]: true })}
          />
        ))}
      </form>
    </Dialog>
  )
})
