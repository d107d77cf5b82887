/*
 * Builds a gallery column of dialogs, notices and loading layers as a list of titled sections with
 * example data. Small stateful components around the dialogs mount one on a click and unmount it
 * as soon as it is answered. What came back is written to an output beside the button, so the
 * result of a click can be read on the page. The open flags, answers and queue are local to each
 * component, so the examples share no state.
 */
import { useState } from 'react'
import { Button, ButtonTheme } from 'src/components/UI/Button/Button'
import { ConfirmModal, type ConfirmModalProps } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { PanelModalPortalContext } from 'src/components/UI/Modal/dialog-places'
import { Notification } from 'src/components/UI/Notification/Notification'
import { Overlay, OverlayLoader, Preloader } from 'src/components/UI/Preloader/Preloader'
import { TextInputModal } from 'src/components/UI/TextInputModal/TextInputModal'
import { NotificationType } from 'src/core/failures/error-queues'
import styles from './gallery.module.css'
import type { Section } from './main'

const nothing = () => undefined

/**
 * The name goes to the button and the output, and the remaining props go to the dialog. They are
 * spread after the two handlers, so an onCancel or onConfirm passed in here would replace the one
 * that records the answer and closes.
 */
function Opener({ name, ...dialog }: ConfirmModalProps & { name: string }) {
  const [answers, setAnswers] = useState<string[]>([])
  const [isOpen, setOpen] = useState(false)
  // Takes the answer first and returns the handler, so calling it during render changes nothing
  // yet. Cancelling and then confirming in a second round leaves "cancelled, confirmed" in the
  // output.
  const close = (answer: string) => () => {
    setAnswers(earlier => [...earlier, answer])
    setOpen(false)
  }
  return (
    <>
      <Button theme={ButtonTheme.Secondary} onClick={() => setOpen(true)}>
        {name}
      </Button>
      <output aria-label={name}>{answers.join(', ')}</output>
      {isOpen && <ConfirmModal onCancel={close('cancelled')} onConfirm={close('confirmed')} {...dialog} />}
    </>
  )
}

function AskForText() {
  // The confirmed text is also the default of the next dialog, so a second opening starts from
  // what was typed before. Cancelling leaves it untouched.
  const [text, setText] = useState('Nodule ')
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button theme={ButtonTheme.Secondary} onClick={() => setOpen(true)}>
        Ask for a text
      </Button>
      <output aria-label="Text">{text}</output>
      {isOpen && (
        <TextInputModal
          title="Text of the annotation"
          defaultValue={text}
          onCancel={() => setOpen(false)}
          onConfirm={typed => {
            setText(typed)
            setOpen(false)
          }}
        />
      )}
    </>
  )
}

function InPanel() {
  // Null on the first render, because the element does not exist yet. The ref callback then stores
  // the div, and the second render hands it to the dialogs through the context. A plain ref object
  // would not cause that second render.
  const [container, setContainer] = useState<HTMLElement | null>(null)
  return (
    <PanelModalPortalContext value={container}>
      <div data-panel="Example" className={styles.stage}>
        <Opener name="Over its panel" title="Only this panel is covered" />
        <input aria-label="Field in the panel" />
        <div ref={setContainer} />
      </div>
    </PanelModalPortalContext>
  )
}

/**
 * Works as a queue: only the first entry is shown, and closing it drops it. Three entries start
 * with waiting at 2, then 1, then 0, and after the last one nothing is rendered.
 */
function Notices() {
  const [shown, setShown] = useState<{ type: NotificationType; flash: boolean }[]>([])
  const [first] = shown
  // Replaces the queue instead of adding to it, so a second click starts the three bars again. The
  // numeric type also picks the text from the array below, so a type above 2 would have none.
  const show = (...types: NotificationType[]) => setShown(types.map(type => ({ type, flash: true })))
  return (
    <div className={styles.row}>
      <Button theme={ButtonTheme.Secondary} onClick={() => show(0, 1, 2)}>
        Three bars
      </Button>
      <Button theme={ButtonTheme.Secondary} onClick={() => setShown([{ type: 2, flash: false }])}>
        As a dialog
      </Button>
      {first && (
        <Notification
          type={first.type}
          isFlash={first.flash}
          waiting={shown.length - 1}
          onClose={() => setShown(shown.slice(1))}
        >
          {['The file could not be saved.', 'The connection is slow.', 'The code is on its way to you.'][first.type]}
        </Notification>
      )}
    </div>
  )
}

const sections: Section[] = [
  {
    title: 'Dialog in place',
    content: (
      <div className={styles.stage}>
        <ConfirmModal
          disablePortal
          warning
          submitKeys={false}
          title="Delete this message?"
          description="It disappears from this device only."
          onCancel={nothing}
          onConfirm={nothing}
        >
          Content stands here.
        </ConfirmModal>
      </div>
    ),
  },
  {
    title: 'Dialogs over the window',
    content: (
      <div className={styles.row}>
        <Opener name="Question" warning title="Delete this message?" description="It disappears from this device." />
        <AskForText />
        <Opener name="Long" title="Terms and conditions" alignLeft fullWidth fullHeight>
          <div className={styles.tall}>Long text</div>
        </Opener>
        <Opener name="Closes by itself" info title="Copied" autoCloseTimeout={2000} />
      </div>
    ),
  },
  { title: 'Dialog over a panel', content: <InPanel /> },
  { title: 'Notices', content: <Notices /> },
  {
    title: 'Layers over a part of the page',
    content: (
      <div style={{ display: 'grid', gridTemplateColumns: '1fr 1fr 1fr', gap: 8 }}>
        <div className={styles.stage} style={{ height: 96 }}>
          <OverlayLoader />
        </div>
        <div className={styles.stage} style={{ height: 96 }}>
          <Preloader loading toned />
        </div>
        <div className={styles.stage} style={{ height: 96 }}>
          <Overlay icon="blocked" />
        </div>
      </div>
    ),
  },
]
export default sections
