import { type CSSProperties, type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { classNames } from '../class-names'
import { useSafeHtml } from '../HtmlText/use-safe-html'
import { Portal, PortalTarget } from '../Portal/Portal'
import { placeTooltip } from './place-tooltip'
import styles from './Tooltip.module.css'

const HOVER_DELAY = 300

type Props = {
  /** Undefined: there never is one, and no wrapper. An empty text may still become one. */
  text?: string
  /** The text is markup. */
  html?: boolean
  /** Never below the element. */
  forceTopPlacement?: boolean
  children?: ReactNode
  className?: string
  style?: CSSProperties
}

/** The sign-in loads it: Ariakit's would add 34 KB to that. */
export function Tooltip({ text, children, ...rest }: Props) {
  if (text === undefined) return children
  return (
    <Wrapper text={text} {...rest}>
      {children}
    </Wrapper>
  )
}

function Wrapper({ text, html, forceTopPlacement, children, className, style }: Props & { text: string }) {
  const [anchor, setAnchor] = useState<Element | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const hide = () => {
    clearTimeout(timer.current)
    setAnchor(null)
  }
  useEffect(() => () => clearTimeout(timer.current), [])
  useEffect(() => {
    if (!anchor) return
    // Its place is another one now, or none; left behind, it would cover what stands there.
    const leave = () => setAnchor(null)
    addEventListener('resize', leave)
    return () => removeEventListener('resize', leave)
  }, [anchor])

  return (
    <span
      className={classNames(styles.wrapper, className)}
      style={style}
      onPointerEnter={({ currentTarget, pointerType }) => {
        // A finger has no hover: the tooltip would stay after the tap.
        if (pointerType !== 'touch') timer.current = setTimeout(setAnchor, HOVER_DELAY, currentTarget)
      }}
      onPointerLeave={hide}
      onPointerDown={hide}
      onFocus={({ currentTarget, target }) => target.matches(':focus-visible') && setAnchor(currentTarget)}
      onBlur={hide}
      onKeyDown={hide}
    >
      {children}
      {anchor && text && <Tip key={text} text={text} html={html} anchor={anchor} keepAbove={forceTopPlacement} />}
    </span>
  )
}

type TipProps = { text: string; html?: boolean; anchor: Element; keepAbove?: boolean }

function Tip({ text, html, anchor, keepAbove }: TipProps) {
  const { markup } = useSafeHtml(html ? text : '')
  const place = useCallback(
    (tip: HTMLDivElement | null) => {
      if (!tip) return
      const view = { width: document.documentElement.clientWidth, height: document.documentElement.clientHeight }
      const { top, left } = placeTooltip(anchor.getBoundingClientRect(), tip.getBoundingClientRect(), view, keepAbove)
      tip.style.top = `${top}px`
      tip.style.left = `${left}px`
    },
    [anchor, keepAbove],
  )
  return (
    <Portal target={PortalTarget.Actions}>
      {html ? (
        <div
          key={markup}
          ref={place}
          role="tooltip"
          className={styles.tip}
          dangerouslySetInnerHTML={{ __html: markup }}
        />
      ) : (
        <div ref={place} role="tooltip" className={styles.tip}>
          {text}
        </div>
      )}
    </Portal>
  )
}
