/*
 * Shows the app's popup menus in the settings they must cope with: behind an opener button, at the
 * pointer, opened by hovering, taller than usual and inside a dialog. EditRows draws a typical set
 * of rows and reports some clicks through onChoose. Chosen wraps a menu, hands it a callback and
 * prints the reported actions in an output element, so the effect of a click can be read on the
 * page. The sections pair these examples with titles and are exported for the gallery to show.
 */
import { type ReactNode, useState } from 'react'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { ActionGroup } from 'src/components/UI/ActionButton/ActionGroup'
import { ActionSubmenu } from 'src/components/UI/ActionButton/ActionSubmenu'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { ContextMenu } from 'src/components/UI/ContextMenu/ContextMenu'
import { ListOpener } from 'src/components/UI/ListOpener/ListOpener'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import styles from './gallery.module.css'
import type { Section } from './main'

/**
 * The first entry is the font chosen at the start. The names also serve as React keys, so none may
 * occur twice.
 */
const FONTS = ['Default', 'Arial', 'Courier New', 'Georgia', 'Helvetica']

/** Rows of every kind. */
function EditRows({ onChoose }: { onChoose: (action: string) => void }) {
  // Both choices live in these rows, not in the page around them. When the menu at the pointer
  // closes, its rows are unmounted, and the next opening starts again with the aids on and the
  // default font.
  const [hasAids, setAids] = useState(true)
  // One name for the whole submenu, so choosing "Georgia" takes the mark from "Default". Neither
  // this nor the visual aids go through onChoose, so they don't show in the output.
  const [font, setFont] = useState(FONTS[0])
  return (
    <>
      <ActionGroup>
        <ActionButton icon="copy" shortcut="Ctrl+C" onClick={() => onChoose('copy')}>
          Copy
        </ActionButton>
        <ActionButton icon="edit" disabled="Nothing was copied yet" onClick={() => onChoose('paste')}>
          Paste
        </ActionButton>
      </ActionGroup>
      <ActionGroup>
        <ActionSubmenu text="Font">
          {FONTS.map(name => (
            <ActionButton key={name} activeIcon={name === font} onClick={() => setFont(name)}>
              {name}
            </ActionButton>
          ))}
        </ActionSubmenu>
        <ActionButton checked={hasAids} onClick={() => setAids(!hasAids)}>
          Visual aids
        </ActionButton>
      </ActionGroup>
      <ActionGroup>
        <ActionButton icon="trashcan" onClick={() => onChoose('delete')}>
          Delete
        </ActionButton>
      </ActionGroup>
    </>
  )
}

/** Says what was chosen. */
function Chosen({ name, children }: { name: string; children: (choose: (action: string) => void) => ReactNode }) {
  // Grows by appending to the earlier list inside the updater, so two choices made before a new
  // render are both kept. Copy and then delete read "copy, delete".
  const [actions, setActions] = useState<string[]>([])
  return (
    <>
      {children(action => setActions(earlier => [...earlier, action]))}
      <output aria-label={name}>{actions.join(', ')}</output>
    </>
  )
}

function AtThePointer() {
  // Null means that the menu is closed. Otherwise this is where the last right click fell,
  // measured from the corner of the window.
  const [place, setPlace] = useState<{ left: number; top: number } | null>(null)
  return (
    <Chosen name="Chosen at the pointer">
      {choose => (
        <div
          tabIndex={0}
          role="note"
          className={styles.stage}
          style={{ height: 96 }}
          onContextMenu={event => {
            // Without this the browser would open its own menu as well.
            event.preventDefault()
            setPlace({ left: event.clientX, top: event.clientY })
          }}
        >
          Press the right button here
          {place && (
            <ContextMenu at={place} onClose={() => setPlace(null)}>
              <EditRows onChoose={choose} />
            </ContextMenu>
          )}
        </div>
      )}
    </Chosen>
  )
}

function Filters() {
  // Null stands for no filter: the opener then reads "Period" and isn't active. Choosing a row or
  // resetting the opener both end up here.
  const [period, setPeriod] = useState<string | null>('Week')
  return (
    <PopupActions
      renderOpener={(isOpen, toggle) => (
        <ListOpener active={period !== null} isOpen={isOpen} onClick={toggle} onReset={() => setPeriod(null)}>
          {period ?? 'Period'}
        </ListOpener>
      )}
    >
      {() =>
        ['Day', 'Week'].map(name => (
          <ActionButton key={name} activeIcon={name === period} onClick={() => setPeriod(name)}>
            {name}
          </ActionButton>
        ))
      }
    </PopupActions>
  )
}

const sections: Section[] = [
  {
    title: 'Menu',
    content: (
      <div className={styles.row}>
        <Chosen name="Chosen">
          {choose => <PopupActions openerTooltipText="Edit">{() => <EditRows onChoose={choose} />}</PopupActions>}
        </Chosen>
      </div>
    ),
  },
  { title: 'Menu at the pointer', content: <AtThePointer /> },
  {
    title: 'Other openers',
    content: (
      <div className={styles.row}>
        <Filters />
        <PopupActions showOnHover horizontal openerIcon="cvWindowLevel" openerTooltipText="By hovering">
          {() =>
            ['Brain', 'Lung', 'Bone'].map(name => (
              <ActionButton key={name} activeIcon={name === 'Lung'}>
                {name}
              </ActionButton>
            ))
          }
        </PopupActions>
        <PopupActions openerIcon="menu" openerTooltipText="Too tall">
          {() => Array.from({ length: 60 }, (_, index) => <ActionButton key={index}>Entry {index + 1}</ActionButton>)}
        </PopupActions>
      </div>
    ),
  },
  {
    title: 'Menu in a dialog',
    content: (
      <Chosen name="Chosen in the dialog">
        {choose => (
          <div className={styles.stage} style={{ height: 160 }}>
            <ConfirmModal disablePortal title="New text" onConfirm={() => choose('confirm')}>
              <PopupActions openerTooltipText="Options">{() => <EditRows onChoose={choose} />}</PopupActions>
            </ConfirmModal>
          </div>
        )}
      </Chosen>
    ),
  },
]
export default sections
