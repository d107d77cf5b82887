/*
 * Shows the viewer settings: toggles, the tool of each mouse button, the line thickness and the
 * chosen tools of each kind of image. The outer component waits for the viewer tools and only then
 * mounts Settings, which does the rest. Clicking a mouse button or image row puts its target in
 * `edited`, and that opens ViewerBindModal for it. The dialog writes to the same stores that the
 * rows read, so nothing has to be handed back when it closes.
 */
import { labelled } from 'src/core/language/i18n'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { LINE_THICKNESS_OPTIONS } from 'src/core/settings/setting-options'
import { VIEWER_BINDS } from 'src/core/viewer/viewer-tables'
import { MouseButtonBind, ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import type { ModalityBinds } from 'src/stores/settings/user-settings'
import { TOOL_GROUPS } from 'src/stores/viewer/tools/bind-rules'
import { ViewerStore } from 'src/stores/viewer/viewer-store'
import { Icon } from '../../UI/Icon/Icon'
import { IconsList } from '../../UI/IconsList/IconsList'
import { InputRow } from '../../UI/Label/Label'
import { Select } from '../../UI/Select/Select'
import { Toggle } from '../../UI/Switcher/Toggle'
import { usePart } from '../../UI/part'
import { useTranslation } from '../../UI/use-translation'
import { useSession } from '../../contexts'
import { Title } from './Title'
import { type BindTarget, ViewerBindModal } from './ViewerBindModal'
import { MOUSE_BUTTONS } from './mouse-buttons'

const { ActionsLayout, Actions3d } = ViewerToolGroup
/**
 * Default is left out because it has a row of its own, with a translated label, above the medical
 * images.
 */
const MEDICAL = Object.values(Modality).filter(modality => modality !== Modality.Default)

/** The chosen tools and layouts, as a row shows them. */
function listIcons(modality: Modality, binds: ModalityBinds) {
  // Layouts aren't read from the binds directly but worked out for the modality; the last argument
  // is true for the 3D group and false for the other.
  const layouts = [ActionsLayout, Actions3d].map(group => ({
    group,
    bind: ViewerStore.getActiveLayoutFromBindGroup(modality, binds, group === Actions3d),
  }))
  // Tool groups come first, then the two layouts. A group without a bind yields an empty list,
  // which flatMap removes, so the row has no gap and VIEWER_BINDS is never looked up with a
  // missing key. The icon of the selected group is marked active.
  return [...TOOL_GROUPS.map(group => ({ group, bind: binds[group] })), ...layouts].flatMap(({ group, bind }) =>
    bind ? [{ icon: VIEWER_BINDS[bind].icon, active: group === binds.selectedGroup }] : [],
  )
}

/**
 * Kept apart from Settings so that the hooks and store reads there don't run before the tools have
 * arrived; until then the notice is shown.
 */
export const ViewerPanelSettings = observer(function ViewerPanelSettings() {
  const { part, notice } = usePart(useSession().viewerStore.tools)
  return part ? <Settings /> : notice
})

const Settings = observer(function Settings() {
  const t = useTranslation()
  const { userSettingsStore: user, viewerStore } = useSession()
  // Null means that the dialog is closed. Otherwise it holds either { modality } or { clickBind },
  // never both, and is spread into the dialog as its props.
  const [edited, setEdited] = useState<BindTarget | null>(null)

  // A plain function, not a component: it runs within the render of Settings, so the observables
  // it reads are tracked there and a row can redraw behind the open dialog. The key is needed
  // because the medical rows come from a map.
  const renderModality = (modality: Modality, label: string) => (
    <IconsList
      key={modality}
      label={label}
      items={listIcons(modality, viewerStore.getUserSettingsModalityBinds(modality))}
      onClick={() => setEdited({ modality })}
    />
  )
  return (
    <>
      <Toggle
        name="fullScreen"
        label={t('content.labels.open_viewer_fullscreen')}
        labelFirst
        value={user.oViewerOpenFullscreen}
        onChange={user.setViewerOpenFullscreen}
      />
      <Toggle
        name="thumbnailPreview"
        label={t('content.labels.thumbnail_preview')}
        labelFirst
        value={user.oViewerThumbPreview}
        onChange={user.setViewerThumbPreview}
      />
      <Toggle
        name="autoSaveScreenshot"
        label={t('content.labels.auto_save_screenshot')}
        labelFirst
        value={user.oViewerAutoSaveScreenshot}
        onChange={user.setViewerAutoSaveScreenshot}
      />
      {Object.values(MouseButtonBind).map(clickBind => (
        <IconsList
          key={clickBind}
          label={t(MOUSE_BUTTONS[clickBind].label)}
          items={[{ icon: VIEWER_BINDS[MOUSE_BUTTONS[clickBind].read(user)].icon }]}
          right={<Icon name="arrowDown" size={20} />}
          onClick={() => setEdited({ clickBind })}
        />
      ))}
      <Title secondary>{t('content.labels.tools_layout')}</Title>
      {renderModality(Modality.Default, t('content.labels.default'))}
      <InputRow label={labelled(t('forms.labels.set_line_thickness'))} htmlFor="lineThickness">
        <Select
          name="lineThickness"
          label="PX"
          options={LINE_THICKNESS_OPTIONS}
          value={user.oViewerCsLineThickness}
          onChange={user.setViewerCsLineThickness}
        />
      </InputRow>
      <Title>{t('content.labels.medical_images')}</Title>
      <Title secondary>{t('content.labels.tools_layout')}</Title>
      {MEDICAL.map(modality => renderModality(modality, modality))}
      {edited && <ViewerBindModal {...edited} onConfirm={() => setEdited(null)} />}
    </>
  )
})
