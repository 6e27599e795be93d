import { Spinner } from '@renderer/components/ui/Spinner'

/** A quiet line for something that this computer is still making. */
export function Working({ children }: { children: string }) {
  return (
    <p role="status" className="flex items-start gap-2 text-tx2">
      <Spinner className="mt-0.75 size-3.5 shrink-0" />
      {children}
    </p>
  )
}
