import { IconButton } from '@renderer/components/ui/IconButton'
import { TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { ArrowLeft } from 'lucide-react'

interface CompactTabBarProps {
  label: string
  tabs: readonly { id: string; label: string }[]
  backLabel: string
  onBack(): void
}

/** The tabs of a hub, after the way back to its start tiles. It stands inside a `Tabs`. */
export function CompactTabBar({ label, tabs, backLabel, onBack }: CompactTabBarProps) {
  return (
    <div className="flex items-center gap-3 border-b">
      <IconButton size="sm" label={backLabel} shortcut="Esc" onClick={onBack}>
        <ArrowLeft className="rtl:-scale-x-100" />
      </IconButton>
      <TabsList aria-label={label}>
        {tabs.map((tab) => (
          <TabsTrigger key={tab.id} value={tab.id}>
            {tab.label}
          </TabsTrigger>
        ))}
      </TabsList>
    </div>
  )
}
