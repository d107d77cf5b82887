/*
 * A small form to try the tile layout of calls with any frame size and number of tiles. Running it
 * cleans the inputs, calls the layout function and keeps its answer, which is then drawn at full
 * size with each tile numbered and measured. Editing a field changes nothing in the drawing until
 * the next run.
 */
import { useState } from 'react'
import { calculateCallTilesLayout, type TileRectangle } from 'src/stores/calls/call-tiles-layout'
import { IconButton } from '../UI/IconButton/IconButton'
import { Input } from '../UI/Input/Input'
import styles from './GridGenerator.module.css'

type Values = { width: number; height: number; tilesCount: number }
/**
 * The short pair is the frame that was asked for; the long pair is the content size that the
 * layout gave back.
 */
type Result = { id: string; w: number; h: number; width: number; height: number; tiles: TileRectangle[] }

const FIELDS: readonly (readonly [name: keyof Values, label: string])[] = [
  ['width', 'Width:'],
  ['height', 'Height:'],
  ['tilesCount', 'Tiles Count:'],
]

/** Tries the places of a call's tiles without a call. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function GridGenerator() {
  const [values, setValues] = useState<Values>({ width: 320, height: 320, tilesCount: 5 })
  const [result, setResult] = useState<Result | null>(null)
  const run = () => {
    // Relies on the order of FIELDS: width, height, count. Fractions are cut and negatives raised
    // to zero, so 320.7 becomes 320 and -5 becomes 0.
    const [w, h, count] = FIELDS.map(([name]) => Math.max(Math.floor(values[name]), 0))
    // The fresh id serves as the key of the results, so each run mounts them anew, even with the
    // same numbers.
    setResult({ id: crypto.randomUUID(), w, h, ...calculateCallTilesLayout(w, h, count) })
  }
  return (
    <div className={styles.generator}>
      <div className={styles.controls}>
        {FIELDS.map(([name, label]) => (
          <Input
            key={name}
            name={name}
            type="number"
            label={label}
            value={values[name] ? String(values[name]) : ''}
            onChange={text => setValues({ ...values, [name]: Number(text) || 0 })}
          />
        ))}
        <IconButton icon="refresh" label="Run" onClick={run} />
      </div>
      {result && <GridResults key={result.id} {...result} />}
    </div>
  )
}

/** Light, so that its text can be read. */
const pickColor = () => `rgb(${Array.from({ length: 3 }, () => 100 + Math.floor(Math.random() * 156)).join(' ')})`

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function GridResults({ w, h, width, height, tiles }: Result) {
  // Picked once per mount, so redraws keep the colours, and the new mount after each run gives one
  // per tile. Each channel lies between 100 and 255.
  const [colors] = useState(() => tiles.map(pickColor))
  return (
    <div className={styles.frame} style={{ width: w, height: h }}>
      <div className={styles.content} style={{ width, height }}>
        {tiles.map((tile, i) => (
          <div key={i} className={styles.tile} style={{ ...tile, background: colors[i] }}>
            {`${i + 1} (${Math.round(tile.width)}x${Math.round(tile.height)})`}
          </div>
        ))}
      </div>
    </div>
  )
}
