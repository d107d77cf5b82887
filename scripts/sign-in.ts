import type { Page } from 'playwright-core'

/** So many steps of the arrow keys the slider makes with one of the page keys. */
const LEAP = 7

/** The keys that turn the newest picture upright and confirm it. */
export async function readCaptchaKeys(serverUrl: string) {
  const { answer } = (await (await fetch(`${serverUrl}/_control/captcha`)).json()) as { answer: number }
  const steps = (answer <= 180 ? answer : 360 - answer) / 5
  const [leap, turn] = answer <= 180 ? (['PageDown', 'ArrowLeft'] as const) : (['PageUp', 'ArrowRight'] as const)
  const leaps = Array.from({ length: Math.floor(steps / LEAP) }, () => leap)
  return [...leaps, ...Array.from({ length: steps % LEAP }, () => turn), 'Enter'] as const
}

/** Turns the picture on the page upright, as a person does with the keyboard, and confirms it. */
export async function solveCaptcha(page: Page, serverUrl: string) {
  // It takes no keys while the picture is on its way.
  const slider = page.getByRole('slider', { name: 'Angle of the picture', disabled: false })
  await slider.waitFor()
  for (const key of await readCaptchaKeys(serverUrl)) await slider.press(key)
}

/** Fills in the sign-in form and sends it. */
export async function sendLogin(page: Page, username: string, password: string) {
  await page.getByLabel('Username').fill(username)
  await page.getByLabel('Password', { exact: false }).first().fill(password)
  await page.keyboard.press('Enter')
}

/** Closes the offer of the apps that greets each session in a browser; what is more urgent stays open. */
export async function closePrompt(page: Page) {
  await page.getByLabel('Username').waitFor({ state: 'hidden' })
  await page.getByRole('dialog').first().waitFor()
  const offer = page.getByRole('dialog', { name: 'Get the Quorl app' })
  if (await offer.isVisible()) await offer.getByRole('button', { name: 'OK' }).click()
}
