import { useVirtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect, useRef } from 'react'
import { classNames } from '../class-names'
import field from '../Field/Field.module.css'
import { useHangingLayer } from '../Field/use-hanging-layer'
import { useTranslation } from '../use-translation'
import { Option } from './Option'
import styles from './Select.module.css'
import type { SelectOption } from './search-options'

const ROW_HEIGHT = 32
const PADDING = 4

type Props = {
  id: string
  options: readonly SelectOption[]
  /** The row that the keys act on. */
  index: number
  byKey: boolean
  isChosen: (option: SelectOption) => boolean
  maxHeight?: number
  label?: string
  onPoint: (index: number) => void
  onChoose: (option: SelectOption) => void
}

/** The open list. Only the rows in view exist, so thousands of options open like ten. */
export function OptionsList(props: Props) {
  const { id, options, index, byKey, isChosen, maxHeight = 330, label, onPoint, onChoose } = props
  const t = useTranslation()
  const scroller = useHangingLayer()
  // oxlint-disable-next-line react/incompatible-library -- its functions are called in each render and passed nowhere
  const { getVirtualItems, getTotalSize, measureElement, scrollToIndex } = useVirtualizer<
    HTMLDivElement,
    HTMLDivElement
  >({
    count: options.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    // Long labels wrap.
    measureElement: row => row.offsetHeight || ROW_HEIGHT,
    // The list is never higher than this, so there is nothing to measure before the first rows can be drawn.
    initialRect: { width: 0, height: maxHeight },
    observeElementRect: (_, report) => report({ width: 0, height: maxHeight }),
    overscan: 3,
    paddingStart: PADDING,
    paddingEnd: PADDING,
    useFlushSync: false,
  })

  const isNew = useRef(true)
  useLayoutEffect(() => {
    if (byKey && index >= 0) scrollToIndex(index, { align: isNew.current ? 'center' : 'auto' })
    isNew.current = false
  }, [byKey, index, scrollToIndex])

  const rows = getVirtualItems()
  return (
    <div
      ref={scroller}
      id={id}
      role="listbox"
      aria-label={label}
      tabIndex={-1}
      className={classNames('dropdown__menu', field.layer, styles.list)}
      style={{ maxHeight: `min(${maxHeight}px, var(--room))` }}
      // The focus stays on the control.
      onMouseDown={event => {
        event.preventDefault()
        event.stopPropagation()
      }}
    >
      {options.length === 0 && <div className={styles.none}>{t('forms.errors.no_options')}</div>}
      <div
        role="presentation"
        style={{ paddingTop: rows[0]?.start ?? 0, paddingBottom: getTotalSize() - (rows.at(-1)?.end ?? 0) }}
      >
        {rows.map(row => {
          const option = options[row.index]
          return (
            <Option
              key={option.value}
              ref={measureElement}
              id={`${id}-${row.index}`}
              option={option}
              position={row.index}
              total={options.length}
              isFocused={row.index === index}
              isSelected={isChosen(option)}
              endsPreferred={Boolean(option.isPreferred) && !options[row.index + 1]?.isPreferred}
              onPoint={onPoint}
              onChoose={onChoose}
            />
          )
        })}
      </div>
    </div>
  )
}
