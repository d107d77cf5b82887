import { type RefObject, useEffect, useEffectEvent } from 'react'
import { createPartHook } from 'src/components/UI/part'
import { useTranslation } from 'src/components/UI/use-translation'
import { i18n } from 'src/core/language/i18n'
import type { Language } from 'src/core/language/languages'
import type { EditorStore } from 'src/stores/editor/editor-store'
import type { FieldActions } from './field/controls'
import type { FieldEvents } from './field/create-field'

/** Larger than all that stands before the sign-in. */
export const loadWritingField = async () => (await import('./field/create-field')).createField
const useFieldMaker = createPartHook(loadWritingField)

const DRAFT_COPY_DELAY_MS = 300

/** What was chosen last on each button with several choices: it outlives the field, which each language has anew. */
const chosen = new Map<string, string>()

type Behaviour = { actions: FieldActions; events: Omit<FieldEvents, 'onChange'> }

/** Keeps a field in the given element, in the interface's language; what is written lives in the store. */
export function useWritingField(
  holder: RefObject<HTMLElement | null>,
  editorStore: EditorStore,
  { actions, events }: Behaviour,
) {
  useTranslation()
  const language = i18n.language as Language
  const { part: createField, notice } = useFieldMaker()
  const getBehaviour = useEffectEvent(() => ({ actions, events }))

  useEffect(() => {
    const element = holder.current
    if (!createField || !element) return
    const end = new AbortController()
    let timer: ReturnType<typeof setTimeout> | undefined
    const onChange = () => {
      clearTimeout(timer)
      // Whoever begins to write can send at once.
      if (editorStore.cIsEmpty) editorStore.updateContent()
      else timer = setTimeout(editorStore.updateContent, DRAFT_COPY_DELAY_MS)
    }
    const place = element.appendChild(document.createElement('div'))
    const behaviour = getBehaviour()
    const creation = createField({
      holder: place,
      end: end.signal,
      language,
      chosen,
      actions: behaviour.actions,
      events: { ...behaviour.events, onChange },
    })
    creation.then(
      field => {
        if (end.signal.aborted) field?.close()
        else {
          editorStore.setEditor(field)
          element.style.minHeight = ''
        }
      },
      error => console.error('The field for messages could not be built', error),
    )
    return () => {
      clearTimeout(timer)
      element.style.minHeight = `${element.offsetHeight}px` // what lies below stays in its place
      const { oEditor } = editorStore
      if (oEditor && place.contains(oEditor.frame)) {
        editorStore.setEditor(null)
        oEditor.close()
      }
      end.abort()
      place.remove()
    }
  }, [createField, editorStore, holder, language])
  return notice
}
