/** What a wheel turns by one notch. */
const NOTCH_PX = 100
const LINES_PER_NOTCH = 3

/** Images to go on by: one for a notch of a wheel, while the small moves of a touchpad add up. */
export class WheelSteps {
  private rest = 0

  add({ deltaY, deltaMode }: Pick<WheelEvent, 'deltaY' | 'deltaMode'>): number {
    const notches = deltaY / (deltaMode ? LINES_PER_NOTCH : NOTCH_PX)
    if (this.rest * notches < 0) this.rest = 0
    this.rest += notches
    const steps = Math.trunc(this.rest + Math.sign(this.rest) * 0.2) // some wheels turn by a little less
    if (steps) this.rest = 0
    return steps
  }
}
