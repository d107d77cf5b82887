import { randomInt, randomUUID } from 'node:crypto'
import { drawCaptcha } from './captcha-picture'
import { createToken } from './secrets'

const MINUTE = 60_000
/** The app's slider turns the picture by so many degrees at a time. */
const STEP = 5
const MAX_TRIES = 2
const CAPTCHA_MS = 10 * MINUTE
export const RATE_TOKEN_MS = 60 * MINUTE
export const RATE_TOKEN_USES = 300

type Captcha = { id: string; answer: number; seed: number; tries: number; expiresAt: number }
type CaptchaResult = 'right' | 'wrong' | 'gone'

/** Pictures to turn upright, and the tokens won with them. They don't outlive the process. */
export class Captchas {
  private captchas = new Map<string, Captcha>()
  private tokens = new Map<string, { uses: number; expiresAt: number }>()
  /** What a test or a person trying the app may look up. */
  newestAnswer: number | null = null

  constructor(private now: () => number) {}

  create(): string {
    this.sweep()
    const answer = randomInt(360 / STEP) * STEP
    const captcha = { id: randomUUID(), answer, seed: randomInt(2 ** 32), tries: 0, expiresAt: this.now() + CAPTCHA_MS }
    this.captchas.set(captcha.id, captcha)
    this.newestAnswer = answer
    return captcha.id
  }

  /** The oldest come first, and all of a map live equally long. */
  private sweep() {
    const now = this.now()
    for (const map of [this.captchas, this.tokens])
      for (const [key, { expiresAt }] of map) {
        if (expiresAt > now) break
        map.delete(key)
      }
  }

  draw(id: string): string | null {
    const captcha = this.captchas.get(id)
    return captcha ? drawCaptcha(captcha.seed, captcha.answer) : null
  }

  /** Only the one upright position counts. A picture is gone once solved, and after the second wrong answer. */
  solve(id: string, answer: number): CaptchaResult {
    this.sweep()
    const captcha = this.captchas.get(id)
    if (!captcha) return 'gone'
    const isRight = answer === captcha.answer
    if (isRight || ++captcha.tries >= MAX_TRIES) this.captchas.delete(id)
    if (isRight) return 'right'
    return captcha.tries >= MAX_TRIES ? 'gone' : 'wrong'
  }

  createRateToken(): string {
    const token = createToken(64)
    this.tokens.set(token, { uses: 0, expiresAt: this.now() + RATE_TOKEN_MS })
    return token
  }

  /** Counts one request. False asks the caller for a new captcha. */
  useRateToken(token: string): boolean {
    this.sweep()
    const entry = this.tokens.get(token)
    return !!entry && ++entry.uses <= RATE_TOKEN_USES
  }

  isRateToken = (token: string) => this.tokens.has(token)

  expireRateTokens() {
    this.tokens.clear()
  }
}
