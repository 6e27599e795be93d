/** Only the form. Whether anybody reads it, a mail tells. */
export function isEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+$/.test(text)
}
