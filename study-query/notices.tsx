import { type Id, toast } from 'react-toastify/unstyled'
import { Loader } from './components/kit/Loader'
import { QidoIcon, type QidoIconName } from './components/kit/QidoIcon'

const draw = (text: string, detail?: string) => (
  <div>
    {text}
    {detail && <p>{detail}</p>}
  </div>
)

const drawIcon = (name: QidoIconName, size: number) => () => <QidoIcon name={name} size={size} />

let told: Id[] = []

export const notifyInfo = (text: string) =>
  void told.push(toast.info(draw(text), { icon: drawIcon('information', 20) }))

export const notifyError = (text: string, detail?: string) =>
  void told.push(toast.error(draw(text, detail), { icon: drawIcon('error', 20), role: 'alert' }))

/** What was said of the last search must not stand over the next one's results. What is being opened stays. */
export function dismissNotices() {
  for (const id of told) toast.dismiss(id)
  told = []
}

/** Sooner, it would only flicker. */
const PATIENCE_MS = 300

/** Comes when something takes a while, and stays until that is there. Gives the function that takes it away. */
export function notifyWaiting(text: string): () => void {
  const icon = () => <Loader size={20} />
  let id: Id | undefined
  const timer = setTimeout(() => (id = toast(draw(text), { icon, autoClose: false, closeOnClick: true })), PATIENCE_MS)
  return () => {
    clearTimeout(timer)
    if (id !== undefined) toast.dismiss(id)
  }
}
