/*
 * Lists the debug sections as a menu, in the key order of their definitions. A click on a title
 * makes that section the active one in the debug store. Collectable sections also get a button
 * that empties their log, through the function registered with their view, and one that starts or
 * stops collecting.
 */
import { observer } from 'mobx-react-lite'
import type { DebugSection } from 'src/core/base/debug'
import { DEBUG_SECTIONS } from 'src/stores/debug/debug-sections'
import { useRoot } from '../contexts'
import { classNames } from '../UI/class-names'
import { IconButton } from '../UI/IconButton/IconButton'
import { SECTION_VIEWS } from './section-views'
import styles from './StateViewer.module.css'

/** All sections; those that keep a log can be started, stopped and emptied. */
export const DebugHomeScreen = observer(function DebugHomeScreen() {
  // The assertion makes the debug store a precondition: this screen may be mounted only where the
  // root has one.
  const store = useRoot().debugStore!
  return (
    <ul className={styles.home}>
      {(Object.keys(DEBUG_SECTIONS) as DebugSection[]).map(section => {
        const { title, isCollectable } = DEBUG_SECTIONS[section]
        // This one flag decides the row's style, how faint the buttons are, and the icon, label
        // and pressed state of the toggle, so they can't disagree.
        const isCollected = store.oCollectedDataTypes.has(section)
        return (
          <li key={section} className={classNames(styles.item, isCollected && styles.collected)}>
            <button type="button" className={styles.open} onClick={() => store.setActiveDebugSection(section)}>
              {title}
            </button>
            {isCollectable && (
              <>
                <IconButton
                  icon="trashcan"
                  faint={!isCollected}
                  label={`Clean ${title}`}
                  onClick={() => SECTION_VIEWS[section].clean?.(store)}
                />
                <IconButton
                  icon={isCollected ? 'stopCircled' : 'playCircled'}
                  faint={!isCollected}
                  label={`${isCollected ? 'Stop' : 'Collect'} ${title}`}
                  pressed={isCollected}
                  onClick={() => store.toggleCollectedDataType(section)}
                />
              </>
            )}
          </li>
        )
      })}
    </ul>
  )
})
