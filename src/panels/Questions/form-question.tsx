import { ButtonSelectList } from 'src/components/UI/ButtonSelectList/ButtonSelectList'
import type { IconName } from 'src/components/UI/Icon/Icon'
import type { Translate } from 'src/components/UI/use-translation'
import type { TextKey } from 'src/core/language/i18n'
import { getExtension } from 'src/core/media/default-file-name'
import type { InsertQuestion } from 'src/stores/editor/insert-questions'
import type { Question } from './question'

const FORMS: readonly (readonly [type: string, text: TextKey, icon: IconName])[] = [
  ['text/html', 'content.labels.form_html', 'code'],
  ['text/plain', 'content.labels.form_text', 'cvText'],
  ['image/', 'content.labels.form_image', 'imageTiny'],
  ['audio/', 'content.labels.form_audio', 'audio'],
  ['video/', 'content.labels.form_video', 'videoCamera'],
  ['', 'content.labels.form_file', 'file'],
]

/** The same thing was copied in several forms. */
export function getFormQuestion({ forms, answer }: InsertQuestion & { forms: object }, t: Translate): Question {
  const options = forms.map(value => {
    const [type, text, icon] = FORMS.find(([start]) => value.startsWith(start))!
    const extension = type ? '' : getExtension(value)?.toUpperCase()
    return { value, icon, label: extension ? `${t(text)} (${extension})` : t(text) }
  })
  return {
    title: t('content.descriptions.select_paste_format'),
    children: <ButtonSelectList options={options} onChange={answer} />,
    onCancel: () => answer(null),
    disabled: true,
  }
}
