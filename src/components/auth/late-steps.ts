import { onFirstTouch } from 'src/core/loading/program-parts'
import { fetched } from '../UI/fetched'

const load = () => import('./steps')
// Nobody gets there without having touched the form.
onFirstTouch(load)

export const Captcha = fetched(async () => (await load()).Captcha)
export const Support = fetched(async () => (await load()).Support)
export const TwoFactorCode = fetched(async () => (await load()).TwoFactorCode)
export const UnlockAccount = fetched(async () => (await load()).UnlockAccount)

/** Only who has no account needs its form. */
const loadRegistration = () => import('./registration')
export const SignUp = fetched(async () => (await loadRegistration()).SignUp)
export const SignUpConfirm = fetched(async () => (await loadRegistration()).SignUpConfirm)
