/** Without the characters that no file can show and that make a Word document unreadable. Line breaks and tabs stay. */
export function printable(text: string): string {
  return text.replace(/[^\P{Cc}\t\n\r]|\p{Surrogate}|[\uFFFE\uFFFF]/gu, '')
}

export function printableLine(text: string): string {
  return printable(text).replace(/\s+/g, ' ').trim()
}
