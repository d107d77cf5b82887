/*
 * Shows the buttons, links, tabs and related controls of the app side by side, each in the states
 * worth looking at. The list of sections is the default export, each with a title and ready
 * content. Most controls get a handler that does nothing, as only their look matters here; the two
 * that need a current choice are wrapped in small components that keep it themselves.
 */
import { useState } from 'react'
import { Button, ButtonTheme } from 'src/components/UI/Button/Button'
import { ButtonSelectList } from 'src/components/UI/ButtonSelectList/ButtonSelectList'
import { ConfirmControls } from 'src/components/UI/ConfirmControls/ConfirmControls'
import { ExternalLink } from 'src/components/UI/ExternalLink/ExternalLink'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import { Indicator } from 'src/components/UI/Indicator/Indicator'
import { LinkButton } from 'src/components/UI/LinkButton/LinkButton'
import { SquareButton } from 'src/components/UI/SquareButton/SquareButton'
import { PanelTitle, SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { Tabs } from 'src/components/UI/Tabs/Tabs'
import { THEME_COLORS } from 'src/core/theme/appearance'
import styles from './gallery.module.css'
import type { Section } from './main'

/**
 * One handler shared by the examples, for controls that expect one though nothing should happen.
 */
const nothing = () => undefined

/**
 * A component of its own because hooks may not be called in the list of sections below, which is
 * built when the module loads.
 */
function ExampleTabs() {
  // Starts with the id of the first tab. `Tabs` gets the current id and reports a click through
  // `setActive`, so the mark moves only because this state changes. An id given here has to be one
  // of those in `tabs`, or no tab would match it.
  const [active, setActive] = useState('chats')
  return (
    <Tabs
      active={active}
      onClick={setActive}
      tabs={[
        {
          id: 'chats',
          icon: 'clouds',
          text: 'headers.content.connections',
          count: 3,
          communication: true,
        },
        { id: 'folders', icon: 'stories', text: 'headers.content.stories' },
        { id: 'contacts', icon: 'contacts', text: 'headers.content.contact_book' },
      ]}
    />
  )
}

/**
 * Keeps its choice in the same way as the tabs above, and forgets it when the section is taken
 * away.
 */
function ExampleChoice() {
  // Must be one of the values offered below. The last option has no icon, which shows how a plain
  // label lines up beside the others.
  const [value, setValue] = useState('ct')
  return (
    <ButtonSelectList
      value={value}
      onChange={setValue}
      options={[
        { value: 'ct', label: 'Stack scrolling', icon: 'cvStackScrolling' },
        { value: 'mr', label: 'Window level', icon: 'cvWindowLevel' },
        { value: 'none', label: 'No tool' },
      ]}
    />
  )
}

/**
 * The first section goes through the values of `ButtonTheme`, so a theme added there gets its own
 * column of five buttons without a change here; the theme is also the key of its column, so the
 * values must differ. The Harmful link carries a script as its address: if it ever ran, the title
 * of the page would change to 'opened', which makes a failure visible. Among the colour squares
 * only the first is selected, and the last has no colour at all, to show the square without one.
 */
const sections: Section[] = [
  {
    title: 'Button: filled, bordered',
    content: (
      <div className={styles.row}>
        {Object.values(ButtonTheme).map(theme => (
          <div key={theme} style={{ display: 'grid', gap: 8 }}>
            <Button theme={theme} onClick={nothing}>
              Rest
            </Button>
            <Button theme={theme} active onClick={nothing}>
              Current
            </Button>
            <Button theme={theme} disabled onClick={nothing}>
              Disabled
            </Button>
            <Button theme={theme} pseudoDisabled onClick={nothing}>
              Looks disabled
            </Button>
            <Button theme={theme} icon="paperPlane" onClick={nothing}>
              Send
            </Button>
          </div>
        ))}
      </div>
    ),
  },
  { title: 'Confirm row: cancel, submit', content: <ConfirmControls onCancel={nothing} onSubmit={nothing} /> },
  {
    title: 'Icon button',
    content: (
      <div className={styles.row}>
        <Button icon="videoCall" tooltipText="Start a video call" onClick={nothing} />
        <Button icon="videoCall" tooltipText="Current" active onClick={nothing} />
        <Button icon="videoCall" label="Disabled" disabled onClick={nothing} />
        <Button
          icon="home"
          tooltipText="With a counter"
          indicator={<Indicator communication>12</Indicator>}
          onClick={nothing}
        />
        <IconButton icon="reply" tooltipText="Reply" onClick={nothing} />
        <IconButton icon="forward" tooltipText="Forward" faint onClick={nothing} />
        <IconButton icon="dots" tooltipText="More" box={28} onClick={nothing} />
      </div>
    ),
  },
  {
    title: 'Links',
    content: (
      <div className={styles.row}>
        <LinkButton onClick={nothing}>Problems logging in?</LinkButton>
        <LinkButton disabled onClick={nothing}>
          Try another picture
        </LinkButton>
        <ExternalLink url="https://example.org">Outside</ExternalLink>
        {/* oxlint-disable-next-line no-script-url -- must open nothing */}
        <ExternalLink url="javascript:document.title='opened'">Harmful</ExternalLink>
      </div>
    ),
  },
  { title: 'Tabs', content: <ExampleTabs /> },
  {
    title: 'Panel head',
    content: (
      <SubHeader onClose={nothing}>
        <PanelTitle>Problems logging in</PanelTitle>
      </SubHeader>
    ),
  },
  { title: 'One of several', content: <ExampleChoice /> },
  {
    title: 'Colour squares',
    content: (
      <div className={styles.row}>
        <SquareButton color={THEME_COLORS.Theme1} selected label="Green" />
        <SquareButton color={THEME_COLORS.Theme2} label="Blue" />
        <SquareButton color={{ hue: 34, saturation: 25 }} icon="edit" label="Own colour" />
        <SquareButton icon="plus" label="New colour" />
      </div>
    ),
  },
]
export default sections
