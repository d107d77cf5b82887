/*
 * Draws the addressees as one row per list, lets them be dragged within and between the rows, and
 * opens a dialog that shows them all. The lists themselves live in the selection store; kept here
 * are only the id of the dragged addressee, for the overlay at the pointer, and the id of the one
 * that a menu has just moved. A drag reports to the store while it passes over targets and again
 * at the drop. Each row has an area that becomes active on a click and can open a form for an
 * address.
 */
import { DndContext, DragOverlay, MeasuringStrategy, pointerWithin, useSensor, useSensors } from '@dnd-kit/core'
import { observer } from 'mobx-react-lite'
import { type RefObject, useRef, useState } from 'react'
import { PanelId } from 'src/core/base/panel-id'
import { ListType } from 'src/core/records/record-enums'
import type { ParticipantDrag } from 'src/stores/selection/participant-lists'
import { LIST_TYPES } from 'src/stores/selection/participants'
import { useSession } from '../../contexts'
import { DRAG_DISTANCE, QUIET_DRAG } from '../DragContext/quiet-drag'
import { ListsModal } from '../ListsModal/ListsModal'
import { SortableItem } from '../SortableItem/SortableItem'
import { classNames } from '../../UI/class-names'
import { IconButton } from '../../UI/IconButton/IconButton'
import { Portal, PortalTarget } from '../../UI/Portal/Portal'
import { ScrollingRow } from '../../UI/ScrollingRow/ScrollingRow'
import { useTranslation } from '../../UI/use-translation'
import { UserTag } from '../UserTag/UserTag'
import { CreateParticipant } from './CreateParticipant'
import { ListSelect } from './ListSelect'
import { ParticipantTag } from './ParticipantTag'
import { SelectionPointerSensor } from './selection-pointer-sensor'
import styles from './SelectionManager.module.css'
import { SelectionSortableContext } from './SelectionSortableContext'

/**
 * Drop areas are measured between drags as well, where the kit's default does so only during one.
 */
const MEASURING = { droppable: { strategy: MeasuringStrategy.Always } }

/** The addressees of the message being written: a row for each list, and moving between them. */
export const SelectionManager = observer(function SelectionManager({ className }: { className?: string }) {
  const t = useTranslation()
  const { selectionStore, userSettingsStore } = useSession()
  const { cOrderedParticipantsMap: lists, cParticipantsCount, oParticipants, oShowAllParticipants } = selectionStore
  const sensors = useSensors(useSensor(SelectionPointerSensor, { activationConstraint: { distance: DRAG_DISTANCE } }))
  // One ref for all rows. A tag moved by its menu is mounted anew in the other list, finds its own
  // id here, clears it and takes the focus. Being a ref, it causes no render when it changes.
  const movedId = useRef<string>(null)
  const [draggedId, setDraggedId] = useState<string | null>(null)
  // Read from the store on each render and not copied when the drag starts: if the addressee is
  // gone from the store, the overlay is empty.
  const dragged = draggedId === null ? undefined : oParticipants.get(draggedId)
  // A list that isn't selected still gets a row while somebody is in it, so that no addressee is
  // hidden. With only the To list selected and one addressee in another list, two rows are shown;
  // once that addressee is removed, one is left.
  const shown = LIST_TYPES.filter(type => userSettingsStore.oSelectedListTypes.includes(type) || lists[type].length)
  // True while at least one list has its address form open.
  const isAsking = Object.values(selectionStore.oShowCreateEmail).includes(true)
  return (
    <div className={classNames(styles.manager, isAsking && styles.asking, className)}>
      <DndContext
        sensors={sensors}
        accessibility={QUIET_DRAG}
        measuring={MEASURING}
        collisionDetection={pointerWithin}
        onDragStart={({ active }) => setDraggedId(String(active.id))}
        // The kit's ids may be numbers; those given to it here are texts.
        onDragOver={event => selectionStore.handleDragOver(event as ParticipantDrag)}
        onDragCancel={() => setDraggedId(null)}
        onDragEnd={({ active, over }) => {
          // The overlay goes in either case, but the store hears of the drop only if there is a
          // target other than the addressee itself. Beside all areas `over` is null; on its own
          // place both ids are equal.
          setDraggedId(null)
          if (over && over.id !== active.id) selectionStore.handleDragEnd(String(active.id), String(over.id))
        }}
      >
        {shown.map((type, index) => (
          <div key={type} className={styles.row}>
            <ListSelect listType={type} />
            <ListArea listType={type} isOnlyOne={shown.length === 1} movedId={movedId} />
            {index === 0 && (
              <IconButton
                icon="arrowDown"
                tooltipText={t('content.descriptions.participants')}
                active={oShowAllParticipants}
                disabled={cParticipantsCount < 2}
                onClick={selectionStore.openAllParticipants}
              />
            )}
          </div>
        ))}
        <Portal target={PortalTarget.Actions}>
          <DragOverlay dropAnimation={null} className={styles.overlay}>
            {dragged && <ParticipantTag participant={dragged} />}
          </DragOverlay>
        </Portal>
      </DndContext>
      {oShowAllParticipants && (
        <ListsModal
          title={t('content.descriptions.participants')}
          lists={lists}
          config={{ showOnline: true, showIdle: true }}
          onConfirm={selectionStore.closeAllParticipants}
          renderActions={({ id }) => (
            <IconButton
              icon="trashcan"
              tooltipText={t('buttons.delete')}
              onClick={() => selectionStore.removeParticipant(id)}
            />
          )}
        />
      )}
    </div>
  )
})

/**
 * With isOnlyOne the active list isn't highlighted, since there is no other row to tell it from.
 */
type AreaProps = { listType: ListType; isOnlyOne: boolean; movedId: RefObject<string | null> }

const ListArea = observer(function ListArea({ listType, isOnlyOne, movedId }: AreaProps) {
  const t = useTranslation()
  const { selectionStore, dashboardSearch, panelsStore } = useSession()
  const { openCreateEmail, closeCreateEmail } = selectionStore
  // In self mode no row draws the stored addressees; the To row alone holds the tag of the user.
  const { oActiveListType, oShowCreateEmail, oSelfMode, cIsMaxEmailsReached, cParticipantsCount } = selectionStore
  const isAsking = oShowCreateEmail[listType]
  // Also runs for clicks that bubble up from inside, such as a press on a tag.
  const activate = () => {
    selectionStore.setActiveListType(listType)
    // Activating another list than To switches the search to multiselection; going back to To
    // doesn't undo that here.
    if (listType !== ListType.To) dashboardSearch.enableMultiselection()
  }
  // A press on the tags' space leads to the home panel only while there is a single slot, nobody
  // is addressed and self mode is off. The click then bubbles on, so the list becomes active too.
  // With two slots or one participant it does nothing but that.
  const offersHome = panelsStore.cAvailableSlots === 1 && !oSelfMode && cParticipantsCount === 0
  return (
    <SelectionSortableContext
      listType={listType}
      items={selectionStore.cOrderedParticipantsIdsMap[listType]}
      className={classNames(styles.area, !isOnlyOne && listType === oActiveListType && styles.active)}
      onClick={activate}
    >
      <div className={styles.tags} onClick={offersHome ? () => panelsStore.showPanel(PanelId.Home) : undefined}>
        <ScrollingRow>
          {oSelfMode
            ? listType === ListType.To && <SelfTag />
            : selectionStore.cOrderedParticipantsMap[listType].map(participant => (
                <SortableItem key={participant.id} id={participant.id} className={styles.tag}>
                  <ParticipantTag participant={participant} movedId={movedId} />
                </SortableItem>
              ))}
        </ScrollingRow>
      </div>
      <IconButton
        icon="at"
        tooltipText={t('content.descriptions.add_email')}
        active={isAsking}
        disabled={cIsMaxEmailsReached}
        onClick={() => (isAsking ? closeCreateEmail(listType) : openCreateEmail(listType))}
      />
      {isAsking && (
        <CreateParticipant
          onSubmit={address => selectionStore.addEmailParticipant(listType, address)}
          onCancel={() => closeCreateEmail(listType)}
        />
      )}
    </SelectionSortableContext>
  )
})

/** Who writes to themselves; only where the chat with oneself is seen. */
const SelfTag = observer(function SelfTag() {
  // Without a registered socket the tag is forced to offline; otherwise undefined leaves the
  // status to UserTag. Removing the tag ends self mode.
  const { cFormattedUserData, oRegisteredToSocket, panelsStore, selectionStore, userSettingsStore } = useSession()
  if (!cFormattedUserData || !panelsStore.oVisiblePanels.has(PanelId.Dialog)) return null
  return (
    <UserTag
      userData={cFormattedUserData}
      lastNameIsFirst={userSettingsStore.oLastNameIsFirst}
      forcedIsOnline={oRegisteredToSocket ? undefined : false}
      blinkOnRender
      onRemoveClick={() => selectionStore.setSelfMode(false)}
    />
  )
})
