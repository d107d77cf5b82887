/*
 * Lets the user pick viewer tools, either for one kind of image or for one mouse button. A set
 * modality sends reads and writes to the viewer store, which keeps a choice per tool group;
 * otherwise MOUSE_BUTTONS reads and writes a single tool in the user settings. SECTIONS fixes the
 * layout once, and the render drops the tools that a modality doesn't offer. As choices are
 * written straight to the stores, there is no draft to save or discard on closing.
 */
import { observer } from 'mobx-react-lite'
import { Modality } from 'src/core/viewer/dicom-kinds'
import type { TextKey } from 'src/core/language/i18n'
import { VIEWER_BIND_SETTINGS_GROUPS, VIEWER_BINDS } from 'src/core/viewer/viewer-tables'
import { type MouseButtonBind, type ViewerBind, ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import type { MouseToolGroup } from 'src/stores/settings/user-settings'
import { isOfferedForModality, TOOL_GROUPS } from 'src/stores/viewer/tools/bind-rules'
import { Button, ButtonTheme } from '../../UI/Button/Button'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { Select } from '../../UI/Select/Select'
import { classNames } from '../../UI/class-names'
import { type Translate, useTranslation } from '../../UI/use-translation'
import { useSession } from '../../contexts'
import styles from './ViewerBindModal.module.css'
import { MOUSE_BUTTONS } from './mouse-buttons'

/** Whose tools are chosen: those of a kind of image, or the one of a mouse button. */
export type BindTarget =
  { modality: Modality; clickBind?: undefined } | { modality?: undefined; clickBind: MouseButtonBind }

/**
 * The group says where a choice is stored, and the title is the group whose heading is shown. Two
 * blocks may share a group, so the first bind serves as the React key and must differ within a
 * section.
 */
type Block = { group: ViewerToolGroup; title?: MouseToolGroup; binds: readonly ViewerBind[] }

const { Zoom, Contrast, Move, Annotation, ActionsMove, ActionsLayout, Actions3d } = ViewerToolGroup
const GROUP_OPTIONS = TOOL_GROUPS.map(value => ({ value, label: VIEWER_BIND_SETTINGS_GROUPS[value].label }))
const bindsOf = (group: ViewerToolGroup) => VIEWER_BIND_SETTINGS_GROUPS[group].binds

/**
 * Annotation is split for layout only: with six tools, the first four would stand under the
 * heading and the other two in an untitled block. Both keep the same group, so a choice in one
 * replaces a choice in the other.
 */
const SECTIONS: readonly { title: TextKey; blocks: readonly Block[] }[] = [
  {
    title: 'content.labels.tools',
    blocks: [
      { group: Zoom, title: Zoom, binds: bindsOf(Zoom) },
      { group: Contrast, title: Contrast, binds: bindsOf(Contrast) },
      { group: Move, title: Move, binds: bindsOf(Move) },
      { group: Annotation, title: Annotation, binds: bindsOf(Annotation).slice(0, 4) },
      { group: Annotation, binds: bindsOf(Annotation).slice(4) },
    ],
  },
  {
    title: 'content.labels.actions',
    blocks: [ActionsMove, ActionsLayout, Actions3d].map(group => ({ group, binds: bindsOf(group) })),
  },
]

/** Every choice is kept at once; the button only closes. */
export const ViewerBindModal = observer(function ViewerBindModal(props: BindTarget & { onConfirm: () => void }) {
  const { modality, clickBind, onConfirm } = props
  const t = useTranslation()
  const { userSettingsStore: user, viewerStore } = useSession()
  // Stays undefined for a mouse button, which has no groups to select from.
  const selectedGroup = modality && viewerStore.getUserSettingsModalityBinds(modality).selectedGroup

  // For a modality the group matters, as each has its own choice. A mouse button ignores it: its
  // one tool is compared with the buttons of all blocks, so picking a tool in Zoom releases one in
  // Move.
  const isActive = (group: ViewerToolGroup, bind: ViewerBind) =>
    modality ? viewerStore.getIsActiveBind(modality, group, bind) : MOUSE_BUTTONS[clickBind].read(user) === bind
  const choose = (group: ViewerToolGroup, bind: ViewerBind) =>
    modality ? viewerStore.updateUserSettingsBind(group, bind, modality) : MOUSE_BUTTONS[clickBind].write(user, bind)

  // For a modality the heading is itself a button that makes the group the selected one, just as
  // the Select above does. For a mouse button it is plain text.
  const renderTitle = (group: MouseToolGroup) => {
    const text = t.text(VIEWER_BIND_SETTINGS_GROUPS[group].label)
    if (!modality) return <span className={styles.title}>{text}</span>
    const isSelected = group === selectedGroup
    return (
      <button
        type="button"
        aria-pressed={isSelected}
        className={classNames(styles.title, isSelected && styles.active)}
        onClick={() => viewerStore.updateSelectedGroup(group, modality)}
      >
        {text}
      </button>
    )
  }

  return (
    <ConfirmModal title={getTitle(props, t)} onConfirm={onConfirm}>
      {modality && (
        <Select
          name="defaultToolboxOptions"
          label={t('content.labels.active_toolbox')}
          options={GROUP_OPTIONS}
          value={selectedGroup}
          onChange={group => viewerStore.updateSelectedGroup(group as MouseToolGroup, modality)}
        />
      )}
      {SECTIONS.map(({ title, blocks }) => (
        <section key={title} aria-label={t(title)} className={styles.section}>
          <h3 className={styles.heading}>{t(title)}</h3>
          {blocks.map(({ group, title: titled, binds }) => {
            // A mouse button isn't tied to a kind of image, so nothing is filtered out for it. A
            // block left with no tools vanishes together with its heading. Actions3d buttons are
            // shown but disabled, so they never reach choose.
            const offered = modality ? binds.filter(bind => isOfferedForModality(bind, modality)) : binds
            return (
              offered.length > 0 && (
                <div key={binds[0]} className={styles.block}>
                  {titled && renderTitle(titled)}
                  <div className={styles.tools}>
                    {offered.map(bind => (
                      <Button
                        key={bind}
                        theme={ButtonTheme.Secondary}
                        icon={VIEWER_BINDS[bind].icon}
                        tooltipText={t(VIEWER_BINDS[bind].label)}
                        active={isActive(group, bind)}
                        pressed={isActive(group, bind)}
                        disabled={group === Actions3d}
                        onClick={() => choose(group, bind)}
                      />
                    ))}
                  </div>
                </div>
              )
            )
          })}
        </section>
      ))}
    </ConfirmModal>
  )
})

/**
 * The default kind has a translated name. Others show their own value, so MR gives 'MR - '
 * followed by the translated word.
 */
function getTitle({ modality, clickBind }: BindTarget, t: Translate) {
  if (!modality) return t(MOUSE_BUTTONS[clickBind].label)
  return modality === Modality.Default ? t('content.labels.default') : `${modality} - ${t('content.labels.medical')}`
}
