import type { ReactNode } from 'react'
import { Tabs as Root, Tab, TabList, TabPanel } from 'react-aria-components/Tabs'

export interface TabItem<Id extends string = string> {
  id: Id
  label: ReactNode
  /** A small count behind the label; 0 shows nothing. */
  badge?: number | string
}

export interface TabsProps<Id extends string> {
  tabs: TabItem<Id>[]
  active: Id
  onChange: (id: Id) => void
  /** Accessible name of the strip. */
  label?: string
  /** What the active tab shows, when it stands right below the strip. */
  children?: ReactNode
}

export function Tabs<Id extends string>({ tabs, active, onChange, label, children }: TabsProps<Id>) {
  return (
    <Root className="contents" selectedKey={active} onSelectionChange={(id) => onChange(id as Id)}>
      <TabList className="tabs" aria-label={label ?? ' '}>
        {tabs.map(({ id, label, badge }) => (
          <Tab
            key={id}
            id={id}
            className={({ isSelected }) => (isSelected ? 'active' : '')}
            // Without a panel of its own, the tab must not claim to control one.
            render={children === undefined ? withoutPanel : undefined}
          >
            {label}
            {badge ? <span className="count">{badge}</span> : null}
          </Tab>
        ))}
      </TabList>
      {children !== undefined && (
        <TabPanel key={active} id={active} className="contents">
          {children}
        </TabPanel>
      )}
    </Root>
  )
}

function withoutPanel(props: object) {
  return <div {...props} aria-controls={undefined} />
}
