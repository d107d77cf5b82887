/*
 * Builds a gallery column of components that mainly show something: sliders, progress, counters,
 * people, texts, a table and logos. Nearly all of it is static markup, created once when the
 * module loads and exported as a list of titled sections. The props are chosen so that variants of
 * one component stand side by side, such as sizes, themes and disabled states. Only the page
 * selector is wrapped in a component with state of its own, because its current page has to follow
 * the clicks.
 */
import { useState } from 'react'
import { AccountType } from 'src/core/accounts/account-types'
import { Avatar, AvatarPulsation } from 'src/components/UI/Avatar/Avatar'
import { CustomSlider } from 'src/components/UI/CustomSlider/CustomSlider'
import { ErrorMessage } from 'src/components/UI/ErrorMessage/ErrorMessage'
import { Flag } from 'src/components/UI/Flag/Flag'
import { HtmlText } from 'src/components/UI/HtmlText/HtmlText'
import { Icon } from 'src/components/UI/Icon/Icon'
import { IconsList } from 'src/components/UI/IconsList/IconsList'
import { Indicator } from 'src/components/UI/Indicator/Indicator'
import { InputRow, Label } from 'src/components/UI/Label/Label'
import { Loader, LoaderTheme } from 'src/components/UI/Loader/Loader'
import { Logo } from 'src/components/UI/Logo/Logo'
import { PageSelector } from 'src/components/UI/PageSelector/PageSelector'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { StartScreen } from 'src/components/UI/StartScreen/StartScreen'
import { Table } from 'src/components/UI/Table/Table'
import { Tag, TagsList } from 'src/components/UI/Tag/Tag'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { UserPanel } from 'src/components/UI/UserPanel/UserPanel'
import styles from './gallery.module.css'
import type { Section } from './main'

/**
 * Given to tags, avatars and indicators to show their clickable or removable form. A click changes
 * nothing here, so a removed tag stays in its list.
 */
const nothing = () => undefined

/**
 * The selector gets its current page from outside, so this wrapper holds the number and hands the
 * setter over as onChange. It has to be a component, since the sections below are built outside
 * any render, where hooks cannot be called.
 */
function Pages() {
  // Begins at 2 of 14, so there are pages on both sides of the current one.
  const [page, setPage] = useState(2)
  return <PageSelector current={page} total={14} onChange={setPage} />
}

/**
 * Some examples depend on values that belong together. The hue slider stands at 200 of 360 and its
 * handle is painted with the same 200 in hsl, but as a fixed string, so a new value needs both
 * places changed. The text size slider has a mark for each step from 0 to 4, with letters at 0, 2
 * and 4 only. The vertical one starts its range at 1 instead of 0. One avatar is made for each
 * value of AvatarPulsation, so a value added there appears here by itself, with its own text as
 * the first name.
 */
const sections: Section[] = [
  {
    title: 'Slider',
    content: (
      <>
        <CustomSlider value={25} label="Volume" />
        <CustomSlider value={70} disabled label="Disabled" />
        <CustomSlider
          value={200}
          max={360}
          label="Hue"
          handle={
            <i style={{ position: 'absolute', inset: 0, borderRadius: '50%', background: 'hsl(200, 25%, 48%)' }} />
          }
        />
        <CustomSlider
          value={2}
          max={4}
          label="Text size"
          marks={{
            0: <span style={{ fontSize: 12 }}>Aa</span>,
            1: '',
            2: <span style={{ fontSize: 16 }}>Aa</span>,
            3: '',
            4: <span style={{ fontSize: 20 }}>Aa</span>,
          }}
        />
        <CustomSlider isVertical value={42} min={1} max={60} label="Frames per second" />
      </>
    ),
  },
  {
    title: 'Progress, waiting',
    content: (
      <>
        <ProgressBar progress={64} />
        <div className={styles.row}>
          <Loader />
          <Loader size="small" />
          <Loader theme={LoaderTheme.Black} />
          <Loader theme={LoaderTheme.White} />
          <Pages />
        </div>
      </>
    ),
  },
  {
    title: 'Counters, tags, flags',
    content: (
      <div className={styles.row}>
        <Indicator communication>3</Indicator>
        <Indicator communication>99+</Indicator>
        <Indicator communication />
        <Indicator>312</Indicator>
        <Indicator communication blinking>
          1
        </Indicator>
        <Indicator label="Delete" onClick={nothing}>
          <Icon name="times" size={12} />
        </Indicator>
        <TagsList tags={[{ label: 'Deutsch', onRemove: nothing }, { label: 'Русский' }]} />
        <Tag text="A label that is much too long for the room it has in this narrow column" onRemove={nothing} />
        <Flag name="DE" />
        <Flag name="JP" />
        <Flag name="GB-NIR" />
        <Tooltip text="A hint of several words">Hover here</Tooltip>
        <Tooltip html text="With <b>markup</b><img src=x onerror=alert(1)>">
          Markup
        </Tooltip>
      </div>
    ),
  },
  {
    title: 'People',
    content: (
      <div className={styles.row}>
        <Avatar size={52} firstName="Ines" lastName="Marten" forcedOnlineStatus />
        <Avatar size={52} firstName="Hanna" lastName="Weber" idleStatus />
        <Avatar
          size={52}
          accountType={AccountType.Company}
          bottomLeftContent={<Icon name="lockActiveDisabled" size={14} />}
        />
        <Avatar size={36} firstName="Ruth" />
        <Avatar size={28} firstName="Tomas" lastName="Lindqvist" onClick={nothing} />
        <Avatar size={24} firstName="Daniel" lastName="Okafor" />
        {Object.values(AvatarPulsation).map(pulsation => (
          <Avatar key={pulsation} size={36} firstName={pulsation} pulsation={pulsation} />
        ))}
        <UserPanel contactData={{ firstName: 'Ruth', name: 'Albers' }} fullName="Albers, Ruth">
          <Label>Bay Hospital, Kiel</Label>
        </UserPanel>
      </div>
    ),
  },
  {
    title: 'Messages and texts',
    content: (
      <>
        <ErrorMessage message="forms.errors.username_too_short?count=6;;The server said no: a.b" />
        <HtmlText>{'Accept the <a href="https://example.org/terms">terms</a> <b>first</b>.'}</HtmlText>
        <InputRow label="Setting">
          <IconsList label="Mouse" items={[{ icon: 'cvPanImage', active: true }, { icon: 'cvZoomUpDown' }]} />
        </InputRow>
        <IconsList
          label="Right mouse key"
          items={[{ icon: 'cvWindowLevel' }]}
          right={<Icon name="arrowDown" size={20} />}
        />
      </>
    ),
  },
  {
    title: 'Nothing here yet',
    content: <Placeholder icon="clouds" title="No messages" description="Write the first one above." />,
  },
  {
    title: 'Table',
    content: (
      <Table
        columns={[
          { label: 'Tag', width: 92 },
          { label: 'VR', width: 28 },
          { label: 'Keyword', width: 'auto' },
        ]}
        rows={[
          ['(0008,0060)', 'CS', 'Modality'],
          ['(0018,0050)', 'DS', 'SliceThickness'],
        ]}
      />
    ),
  },
  {
    title: 'Logos',
    content: (
      <>
        <Logo />
        <StartScreen />
      </>
    ),
  },
]
/**
 * The gallery reads this default export through its file pattern, so the list needs no entry
 * elsewhere, and the file name without its ending becomes the name of the column.
 */
export default sections
