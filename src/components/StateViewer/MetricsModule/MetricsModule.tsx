/*
 * Plots memory or processor use of the app's processes as a line chart that grows once a second. A
 * timer asks the debug store for metrics and adds them to a history, from which the chart's labels
 * and lines are refilled. The chart is made once per mount and kept in a ref, outside React's
 * drawing. Switching the mode redraws the same history with other values and units.
 */
import {
  CategoryScale,
  Chart,
  type ChartDataset,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
} from 'chart.js'
import { useEffect, useRef, useState } from 'react'
import { formatKilobytes, formatPercent, MetricsHistory } from 'src/stores/debug/metrics-history'
import { useRoot } from '../../contexts'
import { classNames } from '../../UI/class-names'
import styles from './MetricsModule.module.css'

// Chart.js, imported by parts, knows just what is registered; without these, creating a line chart
// with these axes would throw.
Chart.register(CategoryScale, Legend, LinearScale, LineController, LineElement, PointElement)

const INTERVAL_MS = 1000
/** Hues of ten lines that can be told apart. */
const HUES = [215, 25, 150, 310, 50, 190, 0, 265, 95, 235]

type Mode = 'memory' | 'cpu'
type Line = ChartDataset<'line', (number | null)[]>

/**
 * Ties each mode to its button, the field of a series to plot and its number formats. The constant
 * assertion keeps the field names literal, so that they can index a series.
 */
const MODES = {
  memory: { button: 'RAM', history: 'memoryHistory', format: formatKilobytes, tick: formatKilobytes },
  cpu: { button: 'CPU', history: 'cpuHistory', format: formatPercent, tick: (value: number) => `${value}%` },
} as const

/** A new series keeps its colour and whether somebody has hidden it: Chart.js knows both by the line. */
function updateLines(lines: Line[], history: MetricsHistory, mode: Mode) {
  // Lines are matched to series by position, so a series has to keep its place in the history.
  for (const [i, series] of history.series.entries()) {
    // Past ten series the hues start over: index 10 gets 215 again, like index 0.
    const borderColor = `hsl(${HUES[i % HUES.length]} 60% 50%)`
    lines[i] ??= { data: [], borderColor, borderWidth: 2, pointRadius: 0, pointHoverRadius: 8, spanGaps: true }
    const data = series[MODES[mode].history]
    // The legend carries the newest value next to the name; a series without values passes null to
    // the formatter. The data is copied, so the chart never holds the history's own array.
    Object.assign(lines[i], { data: [...data], label: `${series.label}: ${MODES[mode].format(data.at(-1) ?? null)}` })
  }
}

/**
 * Takes the mode as a function because the axis callback outlives the render that made the chart
 * and must read the mode of the moment.
 */
function createChart(canvas: HTMLCanvasElement, getMode: () => Mode): Chart<'line', (number | null)[]> {
  // A canvas can't resolve CSS variables by itself, so the colours are read from the computed
  // style, once, when the chart is made.
  const style = getComputedStyle(canvas)
  const [ink, line] = ['--ink-soft', '--line'].map(name => style.getPropertyValue(name))
  const font = { family: style.fontFamily, size: 12 }
  return new Chart(canvas, {
    type: 'line',
    data: { labels: [], datasets: [] },
    options: {
      animation: false,
      maintainAspectRatio: false,
      events: ['click'],
      layout: { padding: { right: 40, bottom: 20 } },
      plugins: { legend: { align: 'start', labels: { boxWidth: 14, boxHeight: 0, color: ink, font } } },
      scales: {
        y: {
          beginAtZero: true,
          grid: { color: line },
          ticks: { color: ink, font, callback: value => MODES[getMode()].tick(Number(value)) },
        },
        x: { grid: { display: false }, ticks: { color: ink, font, maxTicksLimit: 5, maxRotation: 0, autoSkip: true } },
      },
    },
  })
}

/** Memory and processor of the desktop app's processes, live. */
// oxlint-disable-next-line mobx/missing-observer -- reads no state
export function MetricsModule() {
  const { getMetrics } = useRoot().debugStore!
  const canvas = useRef<HTMLCanvasElement>(null)
  // Kept in state, so the samples survive a change of mode and are lost when the page is closed.
  const [history] = useState(() => new MetricsHistory())
  const [mode, setMode] = useState<Mode>('memory')
  const chart = useRef<Chart<'line', (number | null)[]>>(null)
  const shownMode = useRef(mode)

  // Must stand before the next effect: effects run in order, and the first drawing there needs the
  // chart. Destroying it on cleanup frees the canvas, which Chart.js won't share between two live
  // charts.
  useEffect(() => {
    const created = createChart(canvas.current!, () => shownMode.current)
    chart.current = created
    return () => created.destroy()
  }, [])

  // Runs again on a change of mode: the old timer is stopped, and a new one starts with a draw
  // function that knows the new mode.
  useEffect(() => {
    // Set before drawing, so that the axis labels already use the new unit.
    shownMode.current = mode
    let isOver = false
    const draw = () => {
      if (!chart.current || isOver) return
      const { data } = chart.current
      data.labels = [...history.times]
      updateLines(data.datasets, history, mode)
      chart.current.update('none')
    }
    const sample = async () => {
      // A failed request becomes undefined and that sample is left out, while the timer goes on.
      const answer = await getMetrics().catch(() => undefined)
      // An answer that comes after the cleanup is dropped; it belongs to a mode or a page that is
      // gone.
      if (!answer || isOver) return
      history.add(answer.metrics, new Date().toLocaleTimeString())
      draw()
    }
    // Draws what is already known at once, so a change of mode doesn't wait for the next sample.
    draw()
    const timer = setInterval(() => void sample(), INTERVAL_MS)
    return () => {
      isOver = true
      clearInterval(timer)
    }
  }, [mode, history, getMetrics])

  return (
    <div className={styles.metrics}>
      <div className={styles.modes}>
        {(Object.keys(MODES) as Mode[]).map(name => (
          <button
            key={name}
            type="button"
            aria-pressed={name === mode}
            className={classNames(styles.mode, name === mode && styles.active)}
            onClick={() => setMode(name)}
          >
            {MODES[name].button}
          </button>
        ))}
      </div>
      <div className={styles.plot}>
        <canvas ref={canvas} />
      </div>
    </div>
  )
}
