import { onFirstTouch } from 'src/core/loading/program-parts'
import { fetched } from '../UI/fetched'

const load = () => import('./steps')
// Nobody gets there without having touched the form.
onFirstTouch(load)

export const Captcha = fetched(async () => (await load()).Captcha)
export const VerificationCodeForm = fetched(async () => (await load()).VerificationCodeForm)
export const SignUpConfirm = fetched(async () => (await load()).SignUpConfirm)
export const Support = fetched(async () => (await load()).Support)
