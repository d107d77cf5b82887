import styles from './Loader.module.css'

const ANGLES = Array.from({ length: 8 }, (_, index) => (index * Math.PI) / 4)

/** A ring of dots; what it stands for is said beside it. */
export const Loader = ({ size }: { size: number }) => (
  <svg className={styles.loader} viewBox="-50 -50 100 100" width={size} height={size} aria-hidden="true">
    {ANGLES.map((angle, index) => (
      <circle
        key={angle}
        cx={30 * Math.cos(angle)}
        cy={30 * Math.sin(angle)}
        r="9"
        style={{ animationDelay: `${index / 8 - 1}s` }}
      />
    ))}
  </svg>
)
