import { observer } from 'mobx-react-lite'
import { ButtonSelectList } from 'src/components/UI/ButtonSelectList/ButtonSelectList'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { Icon, type IconName } from 'src/components/UI/Icon/Icon'
import { useTranslation } from 'src/components/UI/use-translation'
import type { TextKey } from 'src/core/language/i18n'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { SaveActionType, type ViewerCsSave } from 'src/stores/viewer/tools/viewer-cs-save'
import styles from './SaveQuestion.module.css'

const ANSWERS: Readonly<Partial<Record<SaveActionType, { label: TextKey; icon: IconName }>>> = {
  [SaveActionType.AddImage]: { label: 'buttons.add_new_image', icon: 'cvCreateNewImage' },
  [SaveActionType.ReplaceImage]: { label: 'buttons.replace_image', icon: 'cvReplaceExistingImage' },
  [SaveActionType.DownloadImage]: { label: 'buttons.save_image', icon: 'save' },
}

type Props = { saves: ViewerCsSave; tile: TileName }

/** What becomes of the marks on the image in a tile. The image stays in sight, and the other tiles wait. */
export const SaveQuestion = observer(function SaveQuestion({ saves, tile }: Props) {
  const t = useTranslation()
  const action = saves.oSaveActions.get(tile)
  if (!action) {
    return (
      saves.cSaving && (
        <div className={styles.shut}>
          <Icon name="blocked" size={48} />
        </div>
      )
    )
  }
  const { actionTypes, loading, comesByItself, cb } = action
  const options = actionTypes.flatMap(value => {
    const answer = ANSWERS[value]
    return answer ? { value, label: t(answer.label), icon: answer.icon } : []
  })
  return (
    <div inert={loading}>
      <ConfirmModal
        disablePortal
        nonClickableOverlay
        comesByItself={comesByItself || undefined} // though somebody may just have dropped images on the letter
        transparentOverlay
        title={t('content.descriptions.viewer_changes_unsaved')}
        cancelText={t('buttons.do_not_save')}
        className={styles.place}
        boxClassName={styles.box}
        contentClassName={styles.answers}
        hideSubmitButton
        submitKeys={false} // whoever presses Escape to go back to the image would lose what they have measured
        onCancel={() => cb(SaveActionType.DoNotSave)}
      >
        <ButtonSelectList options={options} onChange={cb} />
      </ConfirmModal>
    </div>
  )
})
