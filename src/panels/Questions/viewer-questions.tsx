/*
 * Derives the dialogs that lie over the viewer panel from the board that viewerStore holds. Each
 * row reaches its part of the board by optional chaining, so without a board nothing is asked.
 * What opens a dialog is a flag, a list or a pending request in the stores, and the answers go
 * back to the store that holds it. No row waits for calls, so these dialogs can also come up
 * during one.
 */
import { attempt } from 'src/components/attempt'
import { ButtonSelectList } from 'src/components/UI/ButtonSelectList/ButtonSelectList'
import { Table } from 'src/components/UI/Table/Table'
import { TextInputModal } from 'src/components/UI/TextInputModal/TextInputModal'
import { PanelId } from 'src/core/base/panel-id'
import { ViewMode } from 'src/core/viewer/viewer-sources'
import { NotDiagnosticNotice } from '../ViewerUiPanel/NotDiagnosticNotice'
import tagStyles from '../ViewerUiPanel/TagList.module.css'
import { ShortcutList } from '../ViewerUiPanel/ShortcutList'
import type { QuestionRow } from './question'

/**
 * Columns and cells are matched by position: the rows of the tag dialog list tagLabel, vr, keyword
 * and value in this order, so both have to change together.
 */
const TAG_COLUMNS = [
  { label: 'content.labels.tag', width: 120 },
  { label: 'content.labels.vr', width: 48 },
  { label: 'content.labels.keyword', width: 200 },
  { label: 'content.labels.value', width: 'auto' },
]

export const VIEWER_QUESTIONS: readonly QuestionRow[] = [
  {
    name: 'notDiagnostic',
    over: PanelId.Viewer,
    ask({ viewerStore }) {
      const board = viewerStore.board.oPart
      // A missing board or source counts as Unknown, which is not among the medical modes, so the
      // notice stays away.
      const isMedical = [ViewMode.Dicom, ViewMode.DicomBiPlane].includes(
        board?.cActiveSrc?.viewMode ?? ViewMode.Unknown,
      )
      const isAsked = board?.oShowNotDiagnosticMsg && isMedical
      // The flag and a medical source are not enough: until the board has a cActiveBindsStore,
      // nothing is shown.
      return isAsked && board.cActiveBindsStore && <NotDiagnosticNotice onConfirm={board.endNotDiagnosticMsg} />
    },
  },
  {
    name: 'shortcuts',
    over: PanelId.Viewer,
    ask({ viewerStore }, t) {
      // The empty object keeps the destructuring from throwing while there is no board; binds is
      // then undefined and nothing is asked.
      const { cActiveBindsStore: binds, cActiveSrc } = viewerStore.board.oPart ?? {}
      return (
        binds?.oShowShortcuts && {
          title: t('content.labels.viewer_shortcuts'),
          children: <ShortcutList isPicture={cActiveSrc?.viewMode === ViewMode.CsImage} />,
          hideSubmitButton: true,
          // The submit button is hidden, so this is the only answer the dialog has.
          onCancel: () => binds.setShowShortcuts(false),
        }
      )
    },
  },
  {
    name: 'dicomTags',
    over: PanelId.Viewer,
    ask({ viewerStore }, t) {
      const binds = viewerStore.board.oPart?.cActiveBindsStore
      // An empty list still opens the dialog, with an empty table, since an empty array is truthy.
      // Only a missing list, or no board, keeps it shut.
      const rows = binds?.oDicomTagList?.map(({ tagLabel, vr, keyword, value }) => [tagLabel, vr, keyword, value])
      return (
        rows && {
          title: t('tooltips.viewer_bind_misc_view_tags'),
          children: (
            // Has the focus so that the arrow keys scroll.
            <div
              role="group"
              aria-label={t('tooltips.viewer_bind_misc_view_tags')}
              className={tagStyles.tags}
              tabIndex={0}
            >
              <Table columns={TAG_COLUMNS} rows={rows} />
            </div>
          ),
          fullHeight: true,
          fullWidth: true,
          hideSubmitButton: true,
          onCancel: binds?.closeViewTags,
        }
      )
    },
  },
  {
    name: 'arrowText',
    over: PanelId.Viewer,
    ask({ viewerStore }, t) {
      const board = viewerStore.board.oPart
      // The request belongs to the tools of the active tile, so another active tile means another
      // request or none. A store without getViewportByTile ends the chain with undefined.
      const tools = board?.cActiveSrc?.store?.getViewportByTile?.(board.oTiles.active)?._toolStore
      // The request object is the switch, not its text, so a request with an empty default value
      // is asked as well.
      const request = tools?.oRequestText
      return (
        request && (
          <TextInputModal
            title={t('content.labels.label')}
            defaultValue={request.defaultValue}
            onConfirm={tools.confirmRequestTextCb}
            onCancel={tools.cancelRequestTextCb}
          />
        )
      )
    },
  },
  {
    name: 'screenshot',
    over: PanelId.Viewer,
    ask({ viewerStore }, t) {
      // A click on an option answers at once, without a submit button: false adds a new image,
      // true replaces the existing one. Cancelling resets the pending selection instead of
      // resolving it.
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
