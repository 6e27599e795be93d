/** Of a name or an e-mail address. */
export function initialsOf(name: string): string {
  const parts = name.split(/[\s@]+/).filter(Boolean)
  const initials = parts.slice(0, 2).map(([first]) => first)
  return initials.join('').toUpperCase()
}
