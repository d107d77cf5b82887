export const CAPTCHA_SLIDER_MIN = -36
export const CAPTCHA_SLIDER_MAX = 36
export const CAPTCHA_DEGREES_PER_STEP = 5
export const CAPTCHA_FULL_TURN = 360

/** The degrees by which the picture came turned, when it stands upright at this position of the slider. */
export function getCaptchaAnswer(position: number): number {
  const turn = position * CAPTCHA_DEGREES_PER_STEP
  return turn > 0 ? CAPTCHA_FULL_TURN - turn : Math.abs(turn)
}
