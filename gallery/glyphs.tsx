import { Icon, type IconName } from 'src/components/UI/Icon/Icon'
import { GLYPHS } from 'src/components/UI/Icon/glyphs'
import styles from './gallery.module.css'
import type { Section } from './main'

const sections: Section[] = [
  {
    title: 'Glyphs',
    content: (
      <div className={styles.glyphs}>
        {Object.keys(GLYPHS).map(name => (
          <span key={name} title={name}>
            <Icon name={name as IconName} />
          </span>
        ))}
      </div>
    ),
  },
]
export default sections
