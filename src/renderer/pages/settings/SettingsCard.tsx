import { Card } from '@renderer/components/ui/Card'
import { type ReactNode, useId } from 'react'

interface SettingsCardProps {
  title: string
  note?: string
  /** Shown beside the title: the one control of a card about one thing. */
  control?: ReactNode
  children?: ReactNode
}

export function SettingsCard({ title, note, control, children }: SettingsCardProps) {
  const titleId = useId()
  return (
    <Card aria-labelledby={titleId} className="flex flex-col gap-5 px-6">
      <div className="flex flex-wrap items-center gap-x-6 gap-y-3">
        <div className="min-w-0 flex-1 basis-48">
          <h2 id={titleId} className="font-strong text-head">
            {title}
          </h2>
          {note && <p className="mt-0.5 text-pretty text-small text-tx2">{note}</p>}
        </div>
        {control}
      </div>
      {children}
    </Card>
  )
}
