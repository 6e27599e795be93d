/** One address is one account, however it was typed. */
export function normalizeEmail(typed: string): string {
  return typed.trim().toLowerCase()
}
