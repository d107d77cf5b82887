/*
 * Collects memory and processor figures per process for charts, and writes sizes and percentages
 * as text. Each call of `add` appends one time and one value, or null, to each series, so that an
 * index means the same moment in all the lists.
 */
import type { ProcessMetric } from 'src/core/desktop/desktop-channels'

/** An hour of seconds. */
export const METRICS_MAX_POINTS = 3600

type History = (number | null)[]
type MetricsSeries = { label: string; memoryHistory: History; cpuHistory: History }

const UNITS = ['KB', 'MB', 'GB', 'TB']

export function formatKilobytes(value: number | null): string {
  if (!value || !(value > 0)) return '0'
  // The unit is the power of 1024 that fits: 1536 gives 1.06, rounded down to 1, hence 1.5 MB. The
  // limits keep 0.5 at KB and anything huge at TB.
  const unit = Math.min(Math.max(Math.floor(Math.log(value) / Math.log(1024)), 0), UNITS.length - 1)
  return `${Number((value / 1024 ** unit).toFixed(2))} ${UNITS[unit]}`
}

export const formatPercent = (value: number | null) => `${(value ?? 0).toFixed(1)}%`

const nameProcess = ({ pid, type, serviceName, name }: ProcessMetric) =>
  [`${pid}-${type || ''}`, serviceName, name].filter(Boolean).join(' ')

/** The figures of all processes, second by second: each series has a value for each time, or null. */
export class MetricsHistory {
  readonly times: string[] = []
  readonly series: MetricsSeries[] = []

  add(metrics: readonly ProcessMetric[], time: string) {
    this.times.push(time)
    if (this.times.length > METRICS_MAX_POINTS) this.times.shift()
    const found = new Map(metrics.map(metric => [nameProcess(metric), metric]))
    for (const label of found.keys()) {
      if (this.series.some(series => series.label === label)) continue
      // The current time is already in `times`, and its figure follows in the loop below, so a
      // process first seen in second 11 gets 10 nulls.
      const before = (): History => Array(this.times.length - 1).fill(null)
      this.series.push({ label, memoryHistory: before(), cpuHistory: before() })
    }
    for (const { label, memoryHistory, cpuHistory } of this.series) {
      const metric = found.get(label)
      memoryHistory.push(metric?.memory.workingSetSize ?? null)
      cpuHistory.push(metric?.cpu.percentCPUUsage ?? null)
      // Drops the oldest value exactly when `times` has dropped its oldest, or the indexes would
      // drift apart.
      for (const history of [memoryHistory, cpuHistory]) if (history.length > this.times.length) history.shift()
    }
  }
}
