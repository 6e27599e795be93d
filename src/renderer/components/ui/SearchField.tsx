/*
 * A controlled search input with a magnifier laid over its start. Clicks on the icon pass through
 * to the input, and `ps-9` keeps the text clear of it.
 */
import { Search } from 'lucide-react'
import { Input } from './Input'

interface SearchFieldProps {
  /**
   * Serves as both the placeholder and the accessible name.
   */
  label: string
  value: string
  /**
   * Gets the text, not the event.
   */
  onChange(value: string): void
}

/** Narrows the list under it. */
export function SearchField({ label, value, onChange }: SearchFieldProps) {
  return (
    <div className="relative min-w-40 max-w-60 flex-1">
      <Search aria-hidden className="pointer-events-none absolute inset-y-0 start-3 my-auto text-tx3" />
      <Input
        type="search"
        aria-label={label}
        placeholder={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className="ps-9"
      />
    </div>
  )
}
