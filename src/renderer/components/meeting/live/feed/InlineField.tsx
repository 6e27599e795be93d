import { Input } from '@renderer/components/ui/Input'
import { Textarea } from '@renderer/components/ui/Textarea'
import { isComposing } from '@renderer/lib/keys'
import { type FocusEvent, type KeyboardEvent, type Ref, useEffectEvent, useLayoutEffect, useRef } from 'react'

type Field = HTMLInputElement | HTMLTextAreaElement

interface InlineFieldProps {
  kind: 'name' | 'text'
  label: string
  initial: string
  /** `value` is null when nothing is to change. `byKey`: the focus was still in the field. */
  onDone(value: string | null, byKey: boolean): void
}

/** Enter, a click elsewhere and the end of the meeting keep what was typed, Escape drops it. */
export function InlineField({ kind, label, initial, onDone }: InlineFieldProps) {
  // A turn may grow while it is corrected.
  const shown = useRef(initial)
  const isDone = useRef(false)
  const field = useRef<Field>(null)

  function finish(value: string | null, byKey: boolean) {
    if (isDone.current) return
    isDone.current = true
    const isChanged = value !== null && value.trim() !== shown.current.trim()
    const newWords = kind === 'text' && initial.startsWith(shown.current) ? initial.slice(shown.current.length) : ''
    onDone(isChanged ? value.trim() + newWords : null, byKey)
  }

  // The line may also go to another speaker meanwhile, and is then drawn anew.
  const keepTyped = useEffectEvent((value: string) => {
    if (value !== shown.current) finish(value, false)
  })
  useLayoutEffect(() => {
    const { current } = field
    return () => {
      if (current) keepTyped(current.value)
    }
  }, [])

  const props = {
    ref: field as Ref<never>,
    autoFocus: true,
    dir: 'auto',
    'aria-label': label,
    defaultValue: shown.current,
    onBlur(event: FocusEvent<Field>) {
      // A look at the call's window does not end the edit.
      if (document.hasFocus()) finish(event.currentTarget.value, false)
    },
    onKeyDown(event: KeyboardEvent<Field>) {
      event.stopPropagation()
      if (isComposing(event.nativeEvent) || (event.key !== 'Enter' && event.key !== 'Escape')) return
      event.preventDefault()
      finish(event.key === 'Enter' ? event.currentTarget.value : null, true)
    },
  }

  return kind === 'name' ? (
    <Input {...props} placeholder={label} className="mb-1 h-7 w-52 px-2" onFocus={({ target }) => target.select()} />
  ) : (
    <Textarea
      {...props}
      className="field-sizing-content my-1 min-h-0 scroll-my-2 resize-none px-2 py-1 text-read"
      onFocus={({ target }) => {
        target.setSelectionRange(target.value.length, target.value.length)
        // It is higher than the line that it stands for, which may have been the last in sight.
        target.scrollIntoView({ block: 'nearest' })
      }}
    />
  )
}
