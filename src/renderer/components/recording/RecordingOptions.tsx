import { Label } from '@renderer/components/ui/Label'
import { type ReactNode, useId } from 'react'

/** The options under the button that starts a recording. */
export function RecordingOptions({ title, children }: { title: string; children: ReactNode }) {
  const headingId = useId()
  return (
    <section aria-labelledby={headingId} className="@container flex flex-col gap-3">
      <h2 id={headingId} className="font-strong">
        {title}
      </h2>
      {children}
    </section>
  )
}

/** The control has the same label of its own. */
export function Option({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="grid gap-x-4 @md:grid-cols-[8rem_minmax(0,28rem)]">
      <Label asChild aria-hidden className="py-2 text-tx2">
        <span>{label}</span>
      </Label>
      <div className="min-w-0">{children}</div>
    </div>
  )
}
