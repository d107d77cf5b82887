import { attempt } from 'src/components/attempt'
import { ButtonSelectList } from 'src/components/UI/ButtonSelectList/ButtonSelectList'
import { PanelId } from 'src/core/panel-id'
import type { QuestionRow } from './question'

export const VIEWER_QUESTIONS: readonly QuestionRow[] = [
  {
    name: 'screenshot',
    over: PanelId.Viewer,
    ask({ viewerStore }, t) {
      const shots = viewerStore.board.oPart?.screenshots
      return (
        shots?.oPendingScreenshotSelection && {
          title: t('content.descriptions.add_replace_image'),
          children: (
            <ButtonSelectList
              options={[
                { value: false, label: t('buttons.add_new_image'), icon: 'cvCreateNewImage' },
                { value: true, label: t('buttons.replace_image'), icon: 'cvReplaceExistingImage' },
              ]}
              onChange={replace => attempt(() => shots.resolvePendingScreenshotSelection(replace))()}
            />
          ),
          hideSubmitButton: true,
          onCancel: shots.resetPendingScreenshotSelection,
        }
      )
    },
  },
]
