import { reaction } from 'mobx'
import type { SessionStore } from '../session/session-store'
import type { AddedFile } from './editor-files-store'
import { EditorStore } from './editor-store'
import type { UrlToFileInput } from './file-input'

/**
 * Makes a message of a file as the composer would, in a composer of its own: what somebody is writing meanwhile stays as
 * it is. `work` gets the message; afterwards its files are let go. False when the file can't be attached whole.
 */
export async function composeAlone(
  session: SessionStore,
  file: AddedFile,
  work: (content: string, files: UrlToFileInput) => Promise<boolean>,
): Promise<boolean> {
  const editor = new EditorStore(session._root, session)
  const { _editorFilesStore: files, _editorDicomStore: images } = editor
  images.isUnattended = true
  // Nobody is there to answer.
  const silence = [
    reaction(
      () => files.questions.oQuestion,
      question => question && files.questions.end(),
    ),
    reaction(
      () => images.oPatientQuestion,
      question => question?.answer(null),
    ),
  ]
  try {
    const isAttached = (await files.addFiles([file])) && !editor.cIsEmpty && !images.hasLeftOut
    return isAttached && (await work(editor.oContent, files.urlToFileInput))
  } finally {
    for (const dispose of silence) dispose()
    editor.destroy()
  }
}
