import { createAtom } from 'mobx'

const MINUTE = 60_000

let timer: ReturnType<typeof setInterval>
const clock = createAtom(
  'Clock',
  () => {
    timer = setInterval(() => clock.reportChanged(), MINUTE)
  },
  () => clearInterval(timer),
)

/** The time; what is computed from it follows it, minute by minute, while somebody looks. */
export function getNow(): number {
  clock.reportObserved()
  return Date.now()
}
