import { cn } from '@renderer/components/ui/cn'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { type ComponentProps, type ReactNode, useId } from 'react'

interface FieldProps extends ComponentProps<'input'> {
  label: string
  error?: string | null
  /** A button inside the field, at its end. */
  trailing?: ReactNode
}

/** Addresses and passwords run left to right in every language, but are aligned to the side where the page begins. */
export function Field({ label, error, trailing, ...input }: FieldProps) {
  const id = useId()
  const errorId = useId()
  return (
    <div className="grid gap-1.5">
      <Label htmlFor={id}>{label}</Label>
      <div className="relative">
        <Input
          id={id}
          dir="ltr"
          spellCheck={false}
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? errorId : undefined}
          className={cn(
            'h-11 [text-align:-webkit-match-parent] read-only:text-tx3',
            Boolean(trailing) && 'pe-10 in-[[dir=rtl]]:ps-10 in-[[dir=rtl]]:pe-3',
          )}
          {...input}
        />
        {trailing && <div className="absolute inset-y-0 end-1.5 flex items-center">{trailing}</div>}
      </div>
      {error && (
        <p id={errorId} role="alert" className="wrap-anywhere text-bad text-small">
          {error}
        </p>
      )}
    </div>
  )
}
