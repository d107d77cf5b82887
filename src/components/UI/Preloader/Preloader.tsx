import type { ReactNode } from 'react'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import { Loader } from '../Loader/Loader'
import { Portal, PortalTarget } from '../Portal/Portal'
import styles from './Preloader.module.css'

type Props = {
  /** Covers the whole window, whatever `loading` says. */
  fullScreen?: boolean
  loading?: boolean
  /** Darkens what lies below. */
  toned?: boolean
  transparent?: boolean
  children?: ReactNode
}

/** Shows the loader while something loads, and then its children. */
export function Preloader({ fullScreen, loading, toned, transparent = false, children }: Props) {
  if (!fullScreen && !loading) return children
  const layer = (
    <div className={classNames(styles.layer, fullScreen && styles.fullScreen, toned && styles.toned)}>
      <Loader transparent={transparent} />
    </div>
  )
  return fullScreen ? <Portal target={PortalTarget.FullScreenLoader}>{layer}</Portal> : layer
}

/** A loader over everything in the nearest positioned element; what is below stays. */
export const OverlayLoader = ({ toned }: { toned?: boolean }) => <Preloader loading toned={toned} />

/** Covers the nearest positioned element so that it can't be used, and shows why. */
export function Overlay({ icon, children }: { icon?: IconName; children?: ReactNode }) {
  return (
    <div className={classNames(styles.layer, styles.toned)}>
      {icon && <Icon name={icon} size={48} className={styles.glyph} />}
      {children}
    </div>
  )
}
