/** Only what is plainly no address: the service knows the rest. */
export function emailProblem(email: string): 'emailMissing' | 'emailMalformed' | null {
  if (!email.trim()) return 'emailMissing'
  return /^\S+@\S+$/.test(email.trim()) ? null : 'emailMalformed'
}
