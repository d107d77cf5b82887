/*
 * Shows the icons by name, and three of them again as images made from their markup.
 */
import { Icon, type IconName } from 'src/components/UI/Icon/Icon'
import { FIRST_GLYPHS } from 'src/components/UI/Icon/first-glyphs'
import { GLYPHS } from 'src/components/UI/Icon/glyphs'
import { iconMarkup } from 'src/components/UI/Icon/icon-markup'
import styles from './gallery.module.css'
import type { Section } from './main'

/**
 * Both glyph sets are merged before their names are read, so a name found in both appears once.
 * The markup is percent-encoded, because a character such as # would otherwise cut the data
 * address short.
 */
const sections: Section[] = [
  {
    title: 'Glyphs',
    content: (
      <div className={styles.glyphs}>
        {Object.keys({ ...FIRST_GLYPHS, ...GLYPHS }).map(name => (
          <span key={name} title={name}>
            <Icon name={name as IconName} />
          </span>
        ))}
      </div>
    ),
  },
  {
    title: 'Glyphs as markup',
    content: (
      <div className={styles.glyphs}>
        {(['call', 'edit', 'home'] as const).map(name => (
          <img key={name} alt={name} src={`data:image/svg+xml,${encodeURIComponent(iconMarkup(name))}`} />
        ))}
      </div>
    ),
  },
]
export default sections
