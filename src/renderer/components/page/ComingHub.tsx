/*
 * Lays out a page with a row of tabs and one panel under it. The parent holds the active tab: a
 * press only calls `onTabChange`, and nothing moves until a new `activeTab` comes back.
 */
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import type { ReactNode } from 'react'
import { PageTemplate } from './PageTemplate'

interface ComingHubProps<Tab extends string> {
  title: string
  tabs: readonly Tab[]
  labelOf(tab: Tab): string
  activeTab: Tab
  onTabChange(tab: Tab): void
  /** The content of the active tab. */
  children: ReactNode
}

/** The tabs of a hub whose panels are not built yet. */
export function ComingHub<Tab extends string>({
  title,
  tabs,
  labelOf,
  activeTab,
  onTabChange,
  children,
}: ComingHubProps<Tab>) {
  // The single panel takes the active tab's value, so it always matches the selected trigger. The
  // cast holds because triggers get their values from `tabs` alone.
  return (
    <PageTemplate title={title} fillsHeight>
      <Tabs
        value={activeTab}
        onValueChange={(tab) => onTabChange(tab as Tab)}
        className="-mt-2 flex min-h-0 flex-1 flex-col"
      >
        <TabsList aria-label={title} className="border-b">
          {tabs.map((tab) => (
            <TabsTrigger key={tab} value={tab}>
              {labelOf(tab)}
            </TabsTrigger>
          ))}
        </TabsList>
        <TabsContent
          value={activeTab}
          tabIndex={-1}
          className="flex min-h-0 flex-1 flex-col overflow-y-auto outline-none"
        >
          {children}
        </TabsContent>
      </Tabs>
    </PageTemplate>
  )
}
