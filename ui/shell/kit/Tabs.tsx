import { type ComponentProps, type ReactNode, useId } from 'react'
import { Tabs as Root, Tab, TabList } from 'react-aria-components/Tabs'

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
  const panelId = useId()
  const tabId = `${panelId}-tab`
  return (
    <Root className="contents" selectedKey={active} onSelectionChange={(id) => onChange(id as Id)}>
      <TabList className="tabs" aria-label={label ?? ' '}>
        {tabs.map(({ id, label, badge }) => (
          <Tab
            key={id}
            id={id}
            className={({ isSelected }) => (isSelected ? 'active' : '')}
            render={(props) => (
              <div
                {...(props as ComponentProps<'div'>)}
                id={id === active ? tabId : undefined}
                aria-controls={id === active && children !== undefined ? panelId : undefined}
              />
            )}
          >
            {label}
            {badge ? <span className="count">{badge}</span> : null}
          </Tab>
        ))}
      </TabList>
      {children !== undefined && (
        // The library's own panel looks for things to focus at every change in it, which lays the page out each time.
        <div key={active} role="tabpanel" id={panelId} aria-labelledby={tabId} className="contents">
          {children}
        </div>
      )}
    </Root>
  )
}
